import { useState } from "react";
import { string } from "../../../shared/read.ts";
import { ownersOnly } from "../../../shared/scrub.ts";
import {
  type CatalogEntry,
  MAX_ACCOUNTS,
  reasonText,
  rightsOf,
  singleAccount,
  whoOf,
} from "../../app/connectors.ts";
import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Form } from "../kit/Form.tsx";
import { useMember } from "../kit/page.ts";
import { Group, Row } from "../kit/Settings.tsx";
import { useWords } from "../kit/words.ts";
import { take } from "../kit/writing.ts";
import { Accounts } from "./Accounts.tsx";
import { connectByToken } from "./connect.ts";
import styles from "./Detail.module.css";
import type { AppViewProps } from "./Detail.tsx";
import { Head } from "./Head.tsx";
import { Said, saysAnything } from "./notes.tsx";
import { ToolRights } from "./ToolRights.tsx";

/** An app that one connects by pasting what was made on its own pages. */
export function Paste(props: AppViewProps & { entry: CatalogEntry }) {
  const { entry, accounts, servers, onTools, onBack, onChanged } = props;
  const store = useOps();
  const guest = useMember();
  const [target, setTarget] = useState<string>();
  const [adding, setAdding] = useState(false);
  // What was typed for one account is no other's.
  const [values, setValues, forget] = useWords<Readonly<Record<string, string>>>(
    `app ${entry.id} ${target ?? ""}`,
    {},
  );
  const acting = useActing();
  const { busy, problem, note, act, tell } = acting;
  const ofAccounts = useActing();
  const single = singleAccount(accounts);
  const full = accounts.length >= MAX_ACCOUNTS;
  const closed = entry.unavailable !== "";
  const open = target !== undefined || (!closed && (accounts.length === 0 || adding));
  const ready = entry.fields.every(({ key, required }) => !required || values[key]?.trim());
  const rights = rightsOf(accounts, servers);

  const fill = (account?: string, another = false) => {
    setTarget(account);
    setAdding(another);
  };
  const connect = () => {
    ofAccounts.tell();
    return act(
      "connect",
      async () => {
        const another = target === undefined && accounts.length > 0;
        if (another && single)
          throw new Error("云端还要更新一次才能连第二个账号，现在填的话会把原来的令牌换掉");
        const beside = another ? rights : [];
        const reply = await connectByToken(store, { entry, accounts, target, values, beside });
        onChanged();
        if (reply.state !== "connected") throw new Error(reasonText(string(reply.reason)) || "没连上");
        forget(values);
        return reply;
      },
      ({ account, restarting }) => {
        fill();
        const who = string(account);
        tell(`连上了${who && `：${who}`}。${restarting ? "它的电脑要重启一下，二十秒左右。" : ""}`);
      },
    );
  };

  const replaced = accounts.find(({ id }) => id === target);
  const title =
    target !== undefined
      ? `换「${replaced ? whoOf(replaced) : "第 1 个账号"}」的令牌`
      : full
        ? `最多 ${MAX_ACCOUNTS} 个账号`
        : accounts.length > 0
          ? "再连一个账号"
          : "填进来";
  const form = open && !guest;
  return (
    <Form className={styles.detail} acting={acting} onSubmit={() => void connect()}>
      <Head id={entry.id} name={entry.name} onBack={onBack}>
        {!open && !full && !single && (
          <Button disabled={closed} onClick={() => fill(undefined, true)}>
            再连一个账号
          </Button>
        )}
      </Head>
      <p className={styles.summary}>{entry.summary}</p>
      {closed && (
        <p className={styles.note} data-tone="error">
          {entry.unavailable.replace(/。$/, "")}。
        </p>
      )}
      <Accounts
        accounts={accounts}
        busy={busy !== ""}
        onReplace={fill}
        acting={ofAccounts}
        onChanged={onChanged}
      />
      {!open && <ToolRights servers={rights} onTools={() => onTools(rights)} />}
      {open && guest && <Said note={`${ownersOnly}。`} />}
      {form && (
        <>
          <Recipe entry={entry} />
          <Group title={title}>
            {entry.fields.map(({ key, label, secret }, index) => (
              <Row key={key} title={label}>
                <Field
                  ref={index === 0 ? take : undefined}
                  className={styles.entry}
                  aria-label={label}
                  type={secret ? "password" : "text"}
                  autoComplete={secret ? "new-password" : "off"}
                  value={values[key] ?? ""}
                  onChange={({ target: field }) => setValues((now) => ({ ...now, [key]: field.value }))}
                />
              </Row>
            ))}
          </Group>
        </>
      )}
      {!saysAnything(ofAccounts) && <Said note={note} problem={problem} />}
      {form && (
        <div className={styles.actions}>
          {(adding || target !== undefined) && (
            <Button
              disabled={busy !== ""}
              onClick={() => {
                forget();
                fill();
              }}
            >
              取消
            </Button>
          )}
          <Button
            type="submit"
            tone="main"
            disabled={!ready || busy !== "" || (target === undefined && full)}
          >
            {busy ? "正在验证…" : target === undefined ? "连接" : "换上"}
          </Button>
        </div>
      )}
    </Form>
  );
}

/** How the token is to be made on the app's own pages. */
const Recipe = ({ entry }: { entry: CatalogEntry }) => (
  <Group title="创建令牌时这样选" note="令牌给的权限越窄越好。">
    {entry.scopes.map(({ id, text }, index) => (
      <Row
        key={id}
        title={
          <>
            <span className={styles.number}>{index + 1}</span>
            {text}
          </>
        }
      />
    ))}
    {entry.createUrl && (
      <Row
        title={
          <a className={styles.link} href={entry.createUrl} target="_blank" rel="noreferrer">
            去 {entry.name} 创建 ↗
          </a>
        }
      />
    )}
  </Group>
);
