import { useState } from "react";
import type { VaultInput, VaultKind } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { fields, kindNames, tooLong, type VaultEntry, type VaultSource } from "../entry/person-vault.ts";
import { Button } from "../kit/Button.tsx";
import { Field, toNextEmpty } from "../kit/Field.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";

interface EditorProps {
  kind: VaultKind;
  /** The one that is changed; a new one otherwise. */
  entry?: VaultEntry;
  source: VaultSource;
  /** Saved or not. */
  onDone(): Promise<void>;
}

/** Takes in what is to be kept. Stored values never come back to the screen. */
export function Editor({ kind, entry, source, onDone }: EditorProps) {
  const [label, setLabel] = useState(entry?.label ?? "");
  const [site, setSite] = useState(entry?.site ?? "");
  const [values, setValues] = useState<Record<string, string>>({});
  const [problem, setProblem] = useState("");
  const [busy, setBusy] = useState(false);
  const sited = kind === "login" || kind === "secret";
  const changed =
    label !== (entry?.label ?? "") || site !== (entry?.site ?? "") || Object.values(values).some(Boolean);

  const save = async () => {
    const draft: VaultInput = {
      ...(entry && { id: entry.id }),
      kind,
      label,
      ...(site.trim() && { site: site.trim() }),
      values,
    };
    const wrong = tooLong(draft);
    if (wrong) return setProblem(wrong);
    setBusy(true);
    try {
      await source.put(draft);
      await onDone();
    } catch (error) {
      setProblem(messageOf(error));
      setBusy(false);
    }
  };

  return (
    <form
      data-unsaved={changed || undefined}
      onKeyDown={entry ? undefined : toNextEmpty}
      onSubmit={(event) => {
        event.preventDefault();
        if (!busy) void save();
      }}
    >
      <Group
        title={entry ? `编辑「${entry.label}」` : `新的${kindNames[kind]}`}
        note={entry ? "空着的格子保持原来的值。" : source.note}
      >
        <Row title="名字">
          <Field
            className={styles.entry}
            autoFocus
            aria-label="名字"
            value={label}
            placeholder="比如 示例商店"
            onChange={({ target }) => setLabel(target.value)}
          />
        </Row>
        {sited && (
          <Row
            title="网站"
            note={
              source.keepsSite && entry?.site && !site.trim() && `云端清不掉网站，空着就还是 ${entry.site}`
            }
          >
            <Field
              className={styles.entry}
              aria-label="网站"
              value={site}
              placeholder="shop.example"
              onChange={({ target }) => setSite(target.value)}
            />
          </Row>
        )}
        {fields[kind].map((field) => (
          <Row key={field.key} title={field.label}>
            <Field
              className={styles.entry}
              aria-label={field.label}
              type={field.secret ? "password" : "text"}
              autoComplete={field.secret ? "new-password" : "off"}
              value={values[field.key] ?? ""}
              placeholder={entry ? "不改就空着" : field.placeholder}
              onChange={({ target }) => setValues((now) => ({ ...now, [field.key]: target.value }))}
              onPaste={({ clipboardData }) => {
                if (/[\r\n]/.test(clipboardData.getData("text").trim()))
                  setProblem(`粘贴的内容有好几行，「${field.label}」只能存一行，换行去掉了`);
              }}
            />
          </Row>
        ))}
        {problem && <Row tone="danger" title={<Problem>{problem}</Problem>} />}
      </Group>
      <div className={styles.buttons}>
        <Button disabled={busy} onClick={() => void onDone()}>
          取消
        </Button>
        <Button type="submit" tone="main" disabled={busy}>
          保存
        </Button>
      </div>
    </form>
  );
}
