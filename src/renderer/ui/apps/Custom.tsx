import { useRef } from "react";
import { shape, string } from "../../../shared/read.ts";
import { ownersOnly } from "../../../shared/scrub.ts";
import { holdsPassword, passwordElsewhere, serverId, writeServer } from "../../app/servers.ts";
import { shownAddress } from "../../app/shown-address.ts";
import type { SignIns } from "../../app/sign-ins.ts";
import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Form } from "../kit/Form.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useMember } from "../kit/page.ts";
import { Group, Row } from "../kit/Settings.tsx";
import { useWords } from "../kit/words.ts";
import { take } from "../kit/writing.ts";
import styles from "./Detail.module.css";
import { Head } from "./Head.tsx";
import { Said } from "./notes.tsx";

interface CustomProps {
  signIns: SignIns;
  onBack(): void;
  /** The server is there; `watched` unless the person looks at something else by now. */
  onDone(watched: boolean): void;
}

const readServer = shape({ name: string, address: string });

/** Gives the Bots the tools of any server, by its address. */
export function Custom({ signIns, onBack, onDone }: CustomProps) {
  const store = useOps();
  const guest = useMember();
  const form = useRef<HTMLFormElement>(null);
  const [{ name, address }, write, forget] = useWords("new server", { name: "", address: "" }, readServer);
  const [token, setToken, forgetToken] = useWords("new server's token", "");
  const acting = useActing();
  const { busy, problem, note, act, tell } = acting;
  const url = address.trim();
  const unnamed = token.trim() !== "" && serverId(name) === "";
  const telling = holdsPassword(url);
  const valid = /^https:\/\/./i.test(url) && URL.canParse(url) && !unnamed && !telling;
  const begun = "https://".startsWith(url.slice(0, 8).toLowerCase());
  const lacking =
    (!begun && "地址要以 https:// 开头。") ||
    (telling && passwordElsewhere) ||
    (unnamed && url && "有令牌的服务器，名字里要有英文或数字。");

  const reach = async () => {
    if (token.trim()) {
      await store.addServer({ name, url, token: token.trim() });
      return undefined;
    }
    tell("要登录的话浏览器会打开，登完会自动回来。");
    const result = await store.host.mcpLogin({ url, name: name.trim() });
    if (result.state === "open") await writeServer(store, { id: result.id, url: result.url || url });
    return result.state === "waiting" ? result.id : undefined;
  };
  const add = () =>
    act(
      "add",
      async () => {
        const waited = await reach();
        forget({ name, address });
        forgetToken(token);
        if (waited === undefined) onDone(form.current !== null);
        else {
          signIns.wait(waited, waited);
          tell("在浏览器里登录完就好，连上之后会出现在「已安装」里。");
        }
      },
      undefined,
      `「${name.trim() || shownAddress(url)}」没加上`,
    );

  return (
    <Form ref={form} className={styles.detail} acting={acting} onSubmit={() => valid && void add()}>
      <Head
        id=""
        name="添加 MCP 服务器"
        onBack={onBack}
        mark={
          <span className={styles.plus}>
            <Icon name="plus" size={24} />
          </span>
        }
      />
      <p className={styles.summary}>
        填上地址，所有 Bot
        都能用它的工具。要登录的（OAuth）点「添加」会打开浏览器，令牌存在云端、自动续期；只给了密钥的填在下面，同样存在云端，不写进配置。也可以直接在对话里跟
        Bot 说「帮我接 xx 的 MCP」。
      </p>
      {guest ? (
        <Said note={`${ownersOnly}。`} />
      ) : (
        <>
          <Group>
            <Row title="名字">
              <Field
                ref={take}
                className={styles.entry}
                aria-label="名字"
                value={name}
                placeholder="选填，比如 linear"
                onChange={({ target }) => write((now) => ({ ...now, name: target.value }))}
              />
            </Row>
            <Row title="地址">
              <Field
                className={styles.entry}
                aria-label="地址"
                value={address}
                placeholder="https://…/mcp"
                onChange={({ target }) => write((now) => ({ ...now, address: target.value }))}
              />
            </Row>
            <Row title="Bearer 令牌（要登录的不用填）">
              <Field
                className={styles.entry}
                aria-label="Bearer 令牌"
                type="password"
                autoComplete="new-password"
                value={token}
                onChange={({ target }) => setToken(target.value)}
              />
            </Row>
          </Group>
          <Said note={lacking || note} problem={lacking ? "" : problem} />
          <div className={styles.actions}>
            <Button type="submit" tone="main" disabled={!valid || busy !== ""}>
              {busy ? (token.trim() ? "正在添加…" : "正在连接…") : "添加"}
            </Button>
          </div>
        </>
      )}
    </Form>
  );
}
