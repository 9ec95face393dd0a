import { record, string } from "../../../shared/read.ts";
import { type ConnectorAccount, connected, reasonText } from "../../app/connectors.ts";
import { writeServer } from "../../app/servers.ts";
import { addressOf, forgetServer, rememberServer } from "../../app/signed-out.ts";
import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import styles from "./Detail.module.css";
import type { AppViewProps } from "./Detail.tsx";
import { Head } from "./Head.tsx";
import { Said } from "./notes.tsx";
import { ToolRights } from "./ToolRights.tsx";

/** A server of the person's own that the cloud service is signed in to. */
export function OwnMcp({
  link,
  signIns,
  onTools,
  onBack,
  onChanged,
}: AppViewProps & { link: ConnectorAccount }) {
  const store = useOps();
  const { host } = store;
  const { busy, problem, note, act, tell } = useActing();
  const name = link.name || link.id;
  const live = connected(link);
  const path = `/session/connectors/${encodeURIComponent(link.id)}` as const;

  const signIn = async () => {
    tell("要登录的话浏览器会打开，登完会自动回来。");
    const url = await addressOf(host, link);
    // The cloud service lets nobody sign in where it holds a connection that works.
    if (live) {
      rememberServer({ ...link, name, url });
      await host.session(path, { method: "DELETE" }).catch(() => {});
    }
    const result = await host.mcpLogin({ url, name }).catch((error) => {
      const left = live ? "\n原来的登录已经退出了。它还在「已安装」里，随时可以再登录。" : "";
      throw new Error(`${error.message}${left}`);
    });
    if (result.state !== "waiting") forgetServer(link.id);
    // It wants no sign-in any more: the Bots reach it by the configuration.
    if (result.state === "open") await writeServer(store, { id: result.id, url: result.url || url });
    return result;
  };
  const connect = () =>
    act(
      "connect",
      () => signIn().finally(onChanged),
      ({ state, id }) => {
        if (state === "open") return onBack();
        if (state === "waiting") signIns.wait(link.id, id, link.checkedAt);
        tell(state === "waiting" ? "在浏览器里登录完就好。" : "重新连上了。");
      },
    );
  const drop = async () => {
    // Without a state the cloud service no longer knows it.
    const answer = link.state && (await host.session(path, { method: "DELETE" }));
    forgetServer(link.id);
    return record(answer);
  };
  const disconnect = () =>
    act(
      "disconnect",
      () => drop().finally(onChanged),
      ({ revoked, reason }) => (revoked === false ? tell(`断开了。${string(reason)}`) : onBack()),
    );

  return (
    <div className={styles.detail}>
      <Head id={link.id} name={name} onBack={onBack}>
        <Button tone={live ? "quiet" : "main"} disabled={busy !== ""} onClick={() => void connect()}>
          {busy === "connect" ? "正在连接…" : live ? "重新登录" : "登录并连接"}
        </Button>
      </Head>
      <p className={styles.summary}>
        自定义的 MCP 服务器：{link.url}。令牌存在云端、自动续期，所有 Bot 都能用它的工具（名字以 {link.id}
        __ 开头）。
      </p>
      <p className={styles.note} data-tone={live ? "good" : "warning"}>
        {live ? `✓ 已连接${link.account && ` · ${link.account}`}` : reasonText(link.reason) || "要处理"}
      </p>
      {live && <ToolRights servers={[link.id]} onTools={() => onTools([link.id])} />}
      <Said note={signIns.ended(link.id) || note} problem={problem} />
      <div className={styles.actions}>
        <Button tone="danger" disabled={busy !== ""} onClick={() => void disconnect()}>
          断开
        </Button>
      </div>
    </div>
  );
}
