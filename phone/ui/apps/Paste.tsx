/*
 * Connects an app with the tokens or keys a person pastes, and can replace or remove them later.
 * The catalog entry decides which fields are drawn and which must be filled. Connecting posts the
 * values to the host, tells the parent to refresh, and forgets the values only if the host says it
 * is connected. Members who may not do this see a notice in place of the fields.
 */
import {
  type CatalogEntry,
  type ConnectorAccount,
  connected,
  reasonText,
} from "../../../src/renderer/app/connectors.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { Form } from "../../../src/renderer/ui/kit/Form.tsx";
import { outside } from "../../../src/renderer/ui/kit/outside.ts";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useWords } from "../../../src/renderer/ui/kit/words.ts";
import { record, string } from "../../../src/shared/read.ts";
import { ownersOnly } from "../../../src/shared/scrub.ts";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Apps.module.css";
import { Hero } from "./Hero.tsx";

interface PasteProps {
  entry: CatalogEntry;
  link?: ConnectorAccount;
  onChanged(): void;
}

/** An app that is connected by what the person pastes. */
export function Paste({ entry, link, onChanged }: PasteProps) {
  const { host } = useOps();
  const guest = useMember();
  // Filed under the connection's id if there is one, else the app's, so values typed for different
  // connections are kept apart.
  const [values, setValues, forget] = useWords<Readonly<Record<string, string>>>(
    `app ${link?.id ?? entry.id}`,
    {},
  );
  const acting = useActing();
  const { busy, problem, note, act, tell } = acting;
  // An empty unavailable means the app can be connected. Otherwise its text is shown below, and a
  // closing 。 it already has is not doubled.
  const { id, name, scopes, fields, createUrl, unavailable } = entry;
  // Connecting posts to this path and disconnecting deletes it.
  const path = `/session/connectors/${encodeURIComponent(link?.id ?? id)}` as const;
  // Optional fields may stay blank. A required one holding only spaces trims to "" and counts as
  // missing, though the values are sent just as typed.
  const complete = fields.every(({ key, required }) => !required || values[key]?.trim());

  const connect = () =>
    act(
      "connect",
      async () => {
        const answer = record(await host.session(path, { method: "POST", body: { values } }));
        // Comes before the state is checked, so the parent refreshes even when the host answers
        // that the values did not work.
        onChanged();
        // A request that succeeds is not yet a connection, as the state in the answer decides.
        // Throwing here skips forget, so the person can correct what was pasted.
        if (answer.state !== "connected") throw new Error(reasonText(string(answer.reason)) || "没连上");
        forget(values);
        return answer;
      },
      ({ account, restarting }) => {
        // With account "ann" the note begins "连上了：ann。", and an empty account leaves just "连上了。".
        const who = string(account) && `：${string(account)}`;
        tell(`连上了${who}。${restarting === true ? "它的电脑要重启一下，二十秒左右。" : ""}`);
      },
    );
  const disconnect = () =>
    act(
      "disconnect",
      () => host.session(path, { method: "DELETE" }).finally(onChanged),
      (answer) => {
        const { revoked, reason } = record(answer);
        // The host's reason is used only when revoked is explicitly false. Any other answer gets
        // the plain success text.
        tell(
          revoked === false
            ? string(reason) || "断开了。令牌还在对方那里，记得去后台删掉。"
            : "断开了，令牌也撤销了。",
        );
      },
    );
  // The outcome of an action takes the place of the standing notice for members.
  const said = note || (guest ? `${ownersOnly}。` : "");

  // An unavailable app blocks only a first connection. With a link present, the token can still be
  // replaced.
  return (
    <Form
      className={styles.groups}
      acting={acting}
      onSubmit={() => complete && (link || !unavailable) && void connect()}
    >
      <Hero id={id} name={name} summary={entry.summary} link={link} />
      <Group
        title="创建令牌时这样选"
        note="令牌存在你的云电脑上，不在这台电脑上。Bot 能用它做你授权的那些事，所以权限越窄越好。"
      >
        {scopes.map((scope, index) => (
          <Row key={scope.id} title={`${index + 1}. ${scope.text}`} />
        ))}
        {createUrl && <Row title={<a {...outside(createUrl)}>去 {name} 创建 ↗</a>} />}
      </Group>
      {!guest && (
        <Group title={link && connected(link) ? "换一个令牌" : "填进来"}>
          {fields.map(({ key, label, secret }) => (
            <Row
              key={key}
              title={
                <label className={styles.field}>
                  {label}
                  <Field
                    type={secret ? "password" : "text"}
                    autoComplete={secret ? "new-password" : "off"}
                    value={values[key] ?? ""}
                    onChange={({ target }) => setValues((now) => ({ ...now, [key]: target.value }))}
                  />
                </label>
              }
            />
          ))}
        </Group>
      )}
      {unavailable && <p className={styles.problem}>{unavailable.replace(/。$/, "")}。</p>}
      <Problem text={problem} />
      {said && (
        <p className={styles.note} role="status">
          {said}
        </p>
      )}
      <div className={styles.buttons}>
        {link && (
          <Button size={36} disabled={busy !== ""} onClick={() => void disconnect()}>
            断开
          </Button>
        )}
        <Button
          size={36}
          type="submit"
          tone="main"
          disabled={busy !== "" || !complete || (!link && unavailable !== "")}
        >
          {busy === "connect" ? "正在验证…" : link ? "换上" : "连接"}
        </Button>
      </div>
    </Form>
  );
}
