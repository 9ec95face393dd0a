/** A part of a page, as the Bots' browser names it. */
interface Named {
  role: string;
  name: string;
}

const secretNames =
  /密[码碼]|口令|[验驗][证證][码碼]|校验码|动态码|安全码|卡[号號]|有效期|パスワード|暗証|비밀번호|password|passcode|passwd|passphrase|passwort|kennwort|wachtwoord|contraseña|senha|пароль|mot de passe|\bpin\b|\bcv[vc]2?\b|\botp\b|security code|verification code|one-time|card number/i;

export const isField = ({ role }: Named): boolean => /^(?:textbox|searchbox|combobox)$/.test(role);

/** A field whose name says that what goes into it is nobody else's business. */
export const isSecretField = (element: Named): boolean => isField(element) && secretNames.test(element.name);
