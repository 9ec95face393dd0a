import { useState } from "react";
import { record, string } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { type ConnectorAccount, connected, reasonText, whoOf } from "../../app/connectors.ts";
import { useOps } from "../../app/store/store.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import { AccountName } from "./AccountName.tsx";
import styles from "./Detail.module.css";
import { Said } from "./notes.tsx";

interface AccountsProps {
  accounts: readonly ConnectorAccount[];
  /** The app signs in through the browser. */
  oauth: boolean;
  busy: boolean;
  onReauth(id: string): void;
  /** Asks for another token. */
  onReplace(id: string): void;
  /** What came of the last thing that was done to one of them. */
  note?: { text: string; wrong: boolean };
  onNote(text: string, wrong: boolean): void;
  onChanged(): void;
}

/** The person's accounts of one app. */
export function Accounts(props: AccountsProps) {
  const { accounts, oauth, busy, onReauth, onReplace, note, onNote, onChanged } = props;
  const { host } = useOps();
  const [menu, setMenu] = useState<{ at: Point; account: ConnectorAccount }>();
  const [naming, setNaming] = useState("");
  /** Has the focus back after it was named. */
  const [named, setNamed] = useState("");
  const [working, setWorking] = useState("");

  const act = async (id: string, work: () => Promise<string>) => {
    setWorking(id);
    try {
      onNote(await work(), false);
    } catch (error) {
      onNote(messageOf(error), true);
    }
    // Also after a failure: only the answer may have been lost.
    onChanged();
    setWorking("");
  };
  const rename = (id: string, label: string) =>
    act(id, async () => {
      await host.session(`/session/connectors/${encodeURIComponent(id)}`, {
        method: "PATCH",
        body: { label },
      });
      setNaming("");
      return "";
    });
  const disconnect = (account: ConnectorAccount) =>
    act(account.id, async () => {
      const { revoked, reason } = record(
        await host.session(`/session/connectors/${encodeURIComponent(account.id)}`, { method: "DELETE" }),
      );
      const left = revoked === false ? "断开了，但对方那边没撤销成功，记得去后台看看。" : "断开了。";
      return `「${whoOf(account)}」${string(reason) || left}`;
    });

  const rows = [...accounts].sort((one, other) => one.slot - other.slot);
  // How leaving the last one ended is still to be read.
  if (rows.length === 0) return <Said note={note} />;
  const below = [accounts.length > 1 && "没说用哪个账号时，Bot 会先问你。", note?.text].filter(Boolean);
  return (
    <Group
      title="账号"
      note={
        below.length > 0 && (
          <span className={styles.lines} data-tone={note?.wrong ? "error" : undefined} role="status">
            {below.join("\n")}
          </span>
        )
      }
    >
      {rows.map((account) => {
        const { id, label, reason } = account;
        if (naming === id)
          return (
            <AccountName
              key={id}
              account={account}
              busy={working === id}
              onSave={(name) => void rename(id, name)}
              onCancel={() => setNaming("")}
            />
          );
        const state = connected(account) ? "已连接" : reasonText(reason) || "要处理";
        return (
          <Row
            key={id}
            title={whoOf(account)}
            note={[label && account.account, state].filter(Boolean).join(" · ")}
            tone={connected(account) ? undefined : "warning"}
          >
            {oauth && !connected(account) && (
              <Button size={28} disabled={busy} onClick={() => onReauth(id)}>
                重新授权
              </Button>
            )}
            <IconButton
              name="more"
              label="更多"
              autoFocus={named === id}
              disabled={working === id}
              aria-haspopup="menu"
              onClick={({ currentTarget }) => {
                const { right, bottom } = currentTarget.getBoundingClientRect();
                setMenu({ at: { x: right, y: bottom }, account });
              }}
            />
          </Row>
        );
      })}
      {menu && (
        <PopMenu
          at={menu.at}
          align="end"
          label="账号"
          onClose={() => setMenu(undefined)}
          items={[
            {
              label: "改名",
              run() {
                setNaming(menu.account.id);
                setNamed(menu.account.id);
              },
            },
            ...(oauth ? [] : [{ label: "换令牌", run: () => onReplace(menu.account.id) }]),
            "divider",
            { label: "断开", danger: true, run: () => void disconnect(menu.account) },
          ]}
        />
      )}
    </Group>
  );
}
