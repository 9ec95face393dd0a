import { type CatalogEntry, MAX_ACCOUNTS, rightsOf, singleAccount } from "../../app/connectors.ts";
import { beginSignIn } from "../../app/sign-ins.ts";
import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { open } from "../kit/outside.ts";
import { Group, Row } from "../kit/Settings.tsx";
import { Accounts } from "./Accounts.tsx";
import styles from "./Detail.module.css";
import type { AppViewProps } from "./Detail.tsx";
import { Head } from "./Head.tsx";
import { Said, saysAnything } from "./notes.tsx";
import { ToolRights } from "./ToolRights.tsx";

const otherAccount = (id: string, name: string): string =>
  `在浏览器里登录要加的那个 ${name} 账号${
    id === "google" ? "，在账号列表里选它" : `；如果浏览器里已经登着别的账号，先在 ${name} 退出或换号`
  }。`;

/** An app that one connects by signing in to it in the browser. */
export function Authorize(props: AppViewProps & { entry: CatalogEntry }) {
  const { entry, accounts, alternate, servers, signIns, onTools, onOpen, onBack, onChanged } = props;
  const { host } = useOps();
  const { busy, problem, note, act, tell } = useActing();
  const ofAccounts = useActing();
  const waited = signIns.waits(entry.id);
  const single = singleAccount(accounts);
  const full = accounts.length >= MAX_ACCOUNTS;
  const rights = rightsOf(accounts, servers);

  const start = (account?: string) => {
    const another = account === undefined && accounts.length > 0;
    ofAccounts.tell();
    return act(
      "start",
      async () => {
        if (another && single) throw new Error("云端还要更新一次才能连第二个账号");
        return beginSignIn(host, account ?? entry.id, another);
      },
      ({ url, waited: id }) => {
        open(url);
        const since = accounts.find((one) => one.id === id)?.checkedAt;
        signIns.wait(entry.id, id, since, another ? rights : []);
        if (another) tell(otherAccount(entry.id, entry.name));
      },
    );
  };

  return (
    <div className={styles.detail}>
      <Head id={entry.id} name={entry.name} onBack={onBack}>
        {waited ? (
          <Button onClick={() => signIns.cancel(entry.id)}>取消</Button>
        ) : (
          !full &&
          !single && (
            <Button
              tone="main"
              disabled={busy !== "" || entry.unavailable !== ""}
              onClick={() => void start()}
            >
              {busy ? "正在打开…" : accounts.length > 0 ? "再连一个账号" : `连接 ${entry.name}`}
            </Button>
          )
        )}
      </Head>
      <p className={styles.summary}>{entry.summary}</p>
      <Accounts
        accounts={accounts}
        busy={busy !== "" || waited}
        onReauth={(id) => void start(id)}
        acting={ofAccounts}
        onChanged={onChanged}
      />
      {accounts.length === 0 && (
        <Group title="连上之后 Bot 能" note="在浏览器里同意授权就好。Bot 用不到令牌本身。">
          {entry.scopes.map(({ id, text }) => (
            <Row key={id} title={text} />
          ))}
        </Group>
      )}
      <ToolRights servers={rights} onTools={() => onTools(rights)} />
      {entry.unavailable && (
        <p className={styles.note} data-tone="error">
          {entry.unavailable.replace(/。$/, "")}
          {alternate ? "，可以先用令牌连。" : "。"}
        </p>
      )}
      {waited && <p className={styles.note}>正在等你在浏览器里授权…</p>}
      {!saysAnything(ofAccounts) && <Said note={signIns.ended(entry.id) || note} problem={problem} />}
      {alternate && (
        <div className={styles.actions}>
          <Button tone="bare" onClick={() => onOpen(alternate.id)}>
            改用访问令牌
          </Button>
        </div>
      )}
    </div>
  );
}
