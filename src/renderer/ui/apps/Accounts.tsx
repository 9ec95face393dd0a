import { useState } from "react";
import { record, string } from "../../../shared/read.ts";
import { type ConnectorAccount, connected, loadDirectory, reasonText, whoOf } from "../../app/connectors.ts";
import { unlessDone } from "../../app/see-through.ts";
import { useOps } from "../../app/store/store.ts";
import type { Acting } from "../kit/acting.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import { AccountName } from "./AccountName.tsx";
import styles from "./Detail.module.css";
import { Said } from "./notes.tsx";

interface AccountsProps {
  accounts: readonly ConnectorAccount[];
  /** One of them is being connected. */
  busy: boolean;
  /** Signs in anew, where that is done in the browser. */
  onReauth?(id: string): void;
  /** Asks for another token, where it is pasted. */
  onReplace?(id: string): void;
  /** What is done to them, and how that ended. */
  acting: Acting;
  onChanged(): void;
}

/** The person's accounts of one app. */
export function Accounts(props: AccountsProps) {
  const { accounts, busy, onReauth, onReplace, acting, onChanged } = props;
  const { host } = useOps();
  const [menu, setMenu] = useState<{ at: Point; account: ConnectorAccount }>();
  const [naming, setNaming] = useState("");
  /** Has the focus back after it was named. */
  const [named, setNamed] = useState("");
  const { busy: working, problem, note, act, tell } = acting;

  const path = (id: string) => `/session/connectors/${encodeURIComponent(id)}` as const;
  // The list is read again also after a failure: only the answer may have been lost.
  const rename = (id: string, label: string, kept: () => void) =>
    act(
      `rename ${id}`,
      () => host.session(path(id), { method: "PATCH", body: { label } }).finally(onChanged),
      () => {
        kept();
        setNaming("");
      },
    );
  const isGone = async (id: string) => !(await loadDirectory(host)).connections.some((one) => one.id === id);
  const disconnect = (account: ConnectorAccount) =>
    act(
      `leave ${account.id}`,
      () =>
        unlessDone<unknown>(
          () => host.session(path(account.id), { method: "DELETE" }),
          () => isGone(account.id),
        ).finally(onChanged),
      (answer) => {
        const { revoked, reason } = record(answer);
        const left = revoked === false ? "断开了，但对方那边没撤销成功，记得去后台看看。" : "断开了。";
        tell(`「${whoOf(account)}」${string(reason) || left}`);
      },
    );

  const rows = [...accounts].sort((one, other) => one.slot - other.slot);
  // How leaving the last one ended is still to be read.
  if (rows.length === 0) return <Said note={note} problem={problem} />;
  const below = [accounts.length > 1 && "没说用哪个账号时，Bot 会先问你。", problem || note].filter(Boolean);
  return (
    <Group
      title="账号"
      note={
        below.length > 0 && (
          <span className={styles.lines} data-tone={problem ? "error" : undefined} role="status">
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
              busy={working !== ""}
              onSave={(name, kept) => void rename(id, name, kept)}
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
            {onReauth && !connected(account) && (
              <Button size={28} disabled={busy} onClick={() => onReauth(id)}>
                重新授权
              </Button>
            )}
            <IconButton
              name="more"
              label="更多"
              aria-description={whoOf(account)}
              autoFocus={named === id}
              disabled={working !== ""}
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
            ...(onReplace ? [{ label: "换令牌", run: () => onReplace(menu.account.id) }] : []),
            "divider",
            { label: "断开", danger: true, run: () => void disconnect(menu.account) },
          ]}
        />
      )}
    </Group>
  );
}
