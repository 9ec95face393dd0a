import { useState } from "react";
import { record, string } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { type ConnectorAccount, connected, reasonText, whoOf } from "../../app/connectors.ts";
import { useOps } from "../../app/store/store.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import styles from "./Detail.module.css";

/** What an app's page said last: of an account that was there, or of connecting one. */
export function useNotes() {
  const [said, setSaid] = useState({ ofAccounts: false, text: "", wrong: false });
  const note = (ofAccounts: boolean) => (said.ofAccounts === ofAccounts ? said : undefined);
  const say = (ofAccounts: boolean) => (text: string, wrong: boolean) => setSaid({ ofAccounts, text, wrong });
  return {
    note: note(false),
    setNote: say(false),
    ofAccounts: { note: note(true), onNote: say(true) },
  };
}

/** What came of the last thing that the person did, and whether it failed. */
export const Said = ({ note }: { note?: { text: string; wrong: boolean } }) =>
  note?.text && (
    <p className={styles.note} data-tone={note.wrong ? "error" : undefined} role="status">
      {note.text}
    </p>
  );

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
  const [naming, setNaming] = useState<{ id: string; text: string }>();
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
      setNaming(undefined);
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
        if (naming?.id === id)
          return (
            <Row
              key={id}
              title={
                <Field
                  autoFocus
                  className={styles.wide}
                  aria-label="账号的名字"
                  maxLength={40}
                  value={naming.text}
                  placeholder={account.account || "起个名字，比如「工作」"}
                  onChange={({ target }) => setNaming({ id, text: target.value })}
                  onEnter={() => void rename(id, naming.text)}
                  onKeyDown={(event) => {
                    if (event.key !== "Escape" || event.nativeEvent.isComposing) return;
                    event.stopPropagation();
                    setNaming(undefined);
                  }}
                />
              }
            >
              <Button size={28} disabled={working === id} onClick={() => void rename(id, naming.text)}>
                存
              </Button>
            </Row>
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
                setNaming({ id: menu.account.id, text: menu.account.label });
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
