/*
 * Takes a name, an address and an optional token, and adds them as an MCP server. What is typed
 * goes through useWords, and the checks drawn from it on each render decide both the hint shown
 * and whether the form may be sent. Sending takes one of two routes, depending on whether there is
 * a token, and calls onDone after success.
 */
import {
  addWithToken,
  holdsPassword,
  passwordElsewhere,
  serverId,
  writeServer,
} from "../../../src/renderer/app/servers.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { Form } from "../../../src/renderer/ui/kit/Form.tsx";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { useWords } from "../../../src/renderer/ui/kit/words.ts";
import { secureAddress, shape, string, webAddress } from "../../../src/shared/read.ts";
import { ownersOnly } from "../../../src/shared/scrub.ts";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Apps.module.css";

const fields = [
  { key: "name", label: "名字", placeholder: "比如 linear" },
  { key: "url", label: "地址", placeholder: "https://…/mcp" },
  { key: "token", label: "Bearer 令牌（选填）", placeholder: "" },
] as const;

/**
 * Gives useWords the shape of the name and address. The token is no part of it, as it is held
 * under an entry of its own.
 */
const readServer = shape({ name: string, url: string });

/** Adds a server of the person's own for all Bots. */
export function Custom({ onDone }: { onDone(): void }) {
  const store = useOps();
  const guest = useMember();
  const [named, setNamed, forget] = useWords("new server", { name: "", url: "" }, readServer);
  const [secret, setSecret, forgetSecret] = useWords("new server's token", "");
  const acting = useActing();
  const { busy, problem, act } = acting;
  // Joins the two holdings so that the fields can be drawn in one loop by key. Writing splits them
  // again, with token going to setSecret and the rest to setNamed.
  const typed = { ...named, token: secret };
  const url = typed.url.trim();
  const token = secret.trim();
  const id = serverId(typed.name);
  const telling = holdsPassword(url);
  // A password within the address is reported first. A name is faulted only once something is
  // typed and no id can be made of it, so a blank form shows no complaint.
  const lacking = (telling && passwordElsewhere) || (typed.name.trim() && !id && "名字里要有英文或数字。");

  const add = () =>
    act(
      "add",
      async () => {
        // Anybody on the way could read the token.
        if (token && !secureAddress(url, url.length)) throw new Error("带令牌的服务器要用 https 地址");
        if (token) await addWithToken(store, { name: typed.name, url, token });
        else await writeServer(store, { id, url });
        // Reached only after the server was added. If a step above throws, the words stay in the
        // fields for another try.
        forget(named);
        forgetSecret(secret);
      },
      onDone,
    );
  // Guards both the button and the submit handler. It does not cover the https rule for tokens, so
  // a plain http address with a token can pass here and is then refused inside add.
  const whole = id !== "" && !telling && webAddress(url, url.length);
  return (
    <Form className={styles.groups} acting={acting} onSubmit={() => whole && void add()}>
      <header className={styles.hero}>
        <h1>添加 MCP 服务器</h1>
        <p>填上地址，所有 Bot 都能用它的工具。要密钥的话，密钥存在云电脑的密钥里，不写进配置。</p>
      </header>
      {!guest &&
        fields.map(({ key, label, placeholder }) => (
          <label key={key} className={styles.field}>
            {label}
            <Field
              type={key === "token" ? "password" : "text"}
              autoComplete={key === "token" ? "new-password" : "off"}
              autoCapitalize="none"
              placeholder={placeholder}
              value={typed[key]}
              onChange={({ target: { value } }) =>
                key === "token" ? setSecret(value) : setNamed((now) => ({ ...now, [key]: value }))
              }
            />
          </label>
        ))}
      <Problem text={problem || lacking || (guest ? `${ownersOnly}。` : "")} />
      <div className={styles.buttons}>
        <Button size={36} type="submit" tone="main" disabled={busy !== "" || !whole}>
          {busy ? "正在添加…" : "添加"}
        </Button>
      </div>
    </Form>
  );
}
