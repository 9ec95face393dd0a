/** A part of a page, as the Bots' browser names it. */
interface Named {
  role: string;
  name: string;
}

/** By language, for shops name the fields for a card in their own. The last names are examples: "1234 5678", "•••". */
const secretNames = new RegExp(
  [
    /密[码碼]|口令|[验驗][证證][码碼]|校验码|动态码|安全[码碼]|密[钥鑰]|私[钥鑰]|助[记記][词詞]|恢[复復][码碼词詞]|令牌/,
    /卡片?[号號]|[银銀]行卡|信用卡|借[记記]卡|[储儲]蓄卡|有效期|[后後末][三四34]位|[三四3４] ?位(?:安全|校验|数字)|[签簽]名[栏欄]/,
    /password|passcode|passwd|passphrase|\bpin\b|\botp\b|one-time|(?:security|verification|recovery|backup) code/,
    /\b(?:api|access|private|secret|recovery|license)[ _-]?key|\b(?:secret|token|mnemonic)\b|(?:seed|recovery) phrase/,
    /card ?(?:number|no\b|num\b|#)|(?:credit|debit|bank) card|\bcc-?num|\bcv[vcn]2?\b|\bc[is][dc]\b|[34][ -]digit/,
    /パスワード|暗証|カード|セキュリティ ?コード|비밀번호|카드|보안 ?코드|пароль|(?:номер|данные) карты|код безопасности/,
    /passwort|kennwort|kartennummer|kreditkarte|(?:karten)?prüf(?:nummer|ziffer)|sicherheitscode|wachtwoord|kaartnummer/,
    /mot de passe|(?:num[ée]ro|n°) de (?:la )?carte|carte (?:bancaire|de crédit)|cryptogramme|code de sécurité/,
    /contraseña|tarjeta|senha|cartão|código de segur|carta di credito|numero (?:della )?carta|codice di sicurezza/,
    /^[\dx•*·\s-]+$/,
  ]
    .map(({ source }) => source)
    .join("|"),
  "i",
);

export const isField = ({ role }: Named): boolean => /^(?:textbox|searchbox|combobox)$/.test(role);

/** A field whose name says that what goes into it is nobody else's business. */
export const isSecretField = (element: Named): boolean =>
  (isField(element) || element.role === "spinbutton") && secretNames.test(element.name);

/** Whoever writes there tells others. */
const isForOthers = ({ role, name }: Named): boolean =>
  role === "searchbox" ||
  /搜|查找|留言|[备備][注註]|[评評][论論]|search|message|comment|\bnotes?\b/i.test(name);

/** A field into which a shop may want a card's number: it is named so, or has no name, as many have none. */
export const mayTakeCard = (element: Named): boolean =>
  element.name.trim() === ""
    ? /^(?:textbox|combobox|spinbutton)$/.test(element.role)
    : isSecretField(element) && !isForOthers(element);
