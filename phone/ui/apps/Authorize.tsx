/*
 * Shows the page for an app that is connected by signing in with the browser. Connecting asks the
 * host to begin a sign-in, opens the address it returns, and hands the account to the signIns
 * passed in, which then tell this page whether it is waiting or what came of it. Disconnecting
 * goes straight to the host and leaves its result in the note.
 */
import { type CatalogEntry, type ConnectorAccount, connected } from "../../../src/renderer/app/connectors.ts";
import { beginSignIn, type SignIns } from "../../../src/renderer/app/sign-ins.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { open } from "../../../src/renderer/ui/kit/outside.ts";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { record, string } from "../../../src/shared/read.ts";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Apps.module.css";
import { Hero } from "./Hero.tsx";

interface AuthorizeProps {
  entry: CatalogEntry;
  link?: ConnectorAccount;
  signIns: SignIns;
  onChanged(): void;
  /** Connects by a token instead. */
  onPaste?(): void;
}

/** An app that one connects by signing in to it in the browser. */
export function Authorize({ entry, link, signIns, onChanged, onPaste }: AuthorizeProps) {
  const { host } = useOps();
  const { id, name, scopes, unavailable, via } = entry;
  const { busy, problem, note, act, tell } = useActing();
  // Waits are kept under the catalog id, as are cancel and ended below, even where the sign-in was
  // begun with the connection's own id.
  const waited = signIns.waits(id);
  const said = signIns.ended(id) || note;

  // An existing connection is signed in again under its own id. With link.id "a-2" and entry id
  // "a", the host is asked about "a-2" while the wait is filed under "a".
  const signIn = () =>
    act(
      "connect",
      () => beginSignIn(host, link?.id ?? id, false),
      ({ url, waited: account }) => {
        open(url);
        signIns.wait(id, account, link?.checkedAt);
      },
    );
  // The link must exist here, which holds because the button that calls this is drawn only when
  // there is one.
  const disconnect = () => {
    const path = `/session/connectors/${encodeURIComponent(link!.id)}` as const;
    // onChanged runs in finally, so the parent hears of the attempt even when the request fails.
    return act(
      "disconnect",
      () => host.session(path, { method: "DELETE" }).finally(onChanged),
      (answer) => {
        // The host's reason wins over both texts. Without one, only an explicit false gives the
        // warning, so an answer lacking revoked reads as revoked.
        const { revoked, reason } = record(answer);
        const left =
          revoked === false ? "断开了，但对方那边没撤销成功，记得去后台看看。" : "断开了，授权也撤销了。";
        tell(string(reason) || left);
      },
    );
  };

  return (
    <>
      <Hero id={id} name={name} summary={entry.summary} link={link} />
      <Group
        title="连上之后 Bot 能"
        note={`点连接会在浏览器里打开 ${name} 的授权页，同意后回到这里就好。令牌只存在你的云电脑上、按时自动续期，Bot 通过${via ? ` ${via} ` : "平台"}使用，看不到令牌本身。`}
      >
        {scopes.map((scope) => (
          <Row key={scope.id} title={scope.text} />
        ))}
      </Group>
      {unavailable && (
        <p className={styles.problem}>
          {unavailable}
          {onPaste ? "，可以先用令牌连。" : "。"}
        </p>
      )}
      <Problem text={problem} />
      {(waited || said) && (
        <p className={styles.note} role="status">
          {waited ? "正在等你在浏览器里授权…" : said}
        </p>
      )}
      <div className={styles.buttons}>
        {onPaste && (
          <Button size={36} tone="bare" onClick={onPaste}>
            改用访问令牌
          </Button>
        )}
        {link && (
          <Button size={36} disabled={busy !== ""} onClick={() => void disconnect()}>
            断开
          </Button>
        )}
        {waited ? (
          <Button size={36} onClick={() => signIns.cancel(id)}>
            取消
          </Button>
        ) : (
          <Button
            size={36}
            tone="main"
            disabled={busy !== "" || unavailable !== ""}
            onClick={() => void signIn()}
          >
            {busy === "connect" ? "正在打开…" : link && connected(link) ? "重新授权" : "在浏览器里连接"}
          </Button>
        )}
      </div>
    </>
  );
}
