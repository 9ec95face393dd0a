import { Field, toNextEmpty } from "../kit/Field.tsx";
import styles from "./Approval.module.css";
import type { Login } from "./typed-login.ts";

interface LoginFormProps {
  site: string;
  login: Login;
  onChange(login: Login): void;
  onSubmit(): void;
}

/** Where the person types the login that a Bot lacks. */
export const LoginForm = ({ site, login, onChange, onSubmit }: LoginFormProps) => (
  <form
    className={styles.login}
    onKeyDown={toNextEmpty}
    onSubmit={(event) => {
      event.preventDefault();
      onSubmit();
    }}
  >
    <Field
      aria-label="名字"
      value={login.label}
      placeholder={`名字（默认 ${site}）`}
      onChange={({ target }) => onChange({ ...login, label: target.value })}
    />
    <Field
      aria-label="用户名或邮箱"
      value={login.username}
      placeholder="用户名或邮箱"
      onChange={({ target }) => onChange({ ...login, username: target.value })}
    />
    <Field
      type="password"
      autoComplete="new-password"
      aria-label="密码"
      value={login.password}
      placeholder="密码"
      onChange={({ target }) => onChange({ ...login, password: target.value })}
    />
    <p className={styles.small}>密码只存在这台电脑的钥匙串里，Bot 看不到。</p>
    <input type="submit" hidden />
  </form>
);
