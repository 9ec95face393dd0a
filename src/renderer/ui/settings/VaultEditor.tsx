import type { VaultInput, VaultKind } from "../../../shared/records.ts";
import {
  fields,
  flawOf,
  kindNames,
  type VaultEntry,
  type VaultPlace,
  type VaultSource,
} from "../entry/person-vault.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Form } from "../kit/Form.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import { useWords } from "../kit/words.ts";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";

interface EditorProps {
  kind: VaultKind;
  /** The one that is changed; a new one otherwise. */
  entry?: VaultEntry;
  place: VaultPlace;
  source: VaultSource;
  /** Saved or not. */
  onDone(): void;
}

/** What was left alone may have changed elsewhere by the time this is saved. */
interface Typed {
  label?: string;
  site?: string;
  values: Record<string, string>;
}

/** Takes in what is to be kept. Stored values never come back to the screen. */
export function Editor({ kind, entry, place, source, onDone }: EditorProps) {
  // Secrets among them: they stay on this page, not on the disk.
  const [typed, setTyped, forget] = useWords<Typed>(`vault ${place} ${entry?.id ?? kind}`, {
    values: {},
  });
  const { values } = typed;
  const { label = "", site = "" } = { ...entry, ...typed };
  const type = (change: Partial<Typed>) => setTyped((now) => ({ ...now, ...change }));
  const acting = useActing();
  const { busy, problem, note, act, tell } = acting;
  const sited = kind === "login" || kind === "secret";

  const save = () =>
    void act(
      "save",
      async () => {
        const known = entry && ((await source.list()).find(({ id }) => id === entry.id) ?? entry);
        const { label = "", site = "" } = { ...known, ...typed };
        const draft: VaultInput = {
          ...(entry && { id: entry.id }),
          kind,
          label,
          ...(site.trim() && { site: site.trim() }),
          values,
        };
        const wrong = flawOf(draft);
        if (wrong) throw new Error(wrong);
        await source.put(draft);
        forget(typed);
      },
      onDone,
      `「${label || kindNames[kind]}」没存进去`,
    );

  return (
    <Form acting={acting} onSubmit={save}>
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
            onChange={({ target }) => type({ label: target.value })}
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
              onChange={({ target }) => type({ site: target.value })}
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
              onChange={({ target }) => type({ values: { ...values, [field.key]: target.value } })}
              onPaste={({ clipboardData }) => {
                if (/[\r\n]/.test(clipboardData.getData("text").trim()))
                  tell(`粘贴的内容有好几行，「${field.label}」只能存一行，换行去掉了`);
              }}
            />
          </Row>
        ))}
        {(problem || note) && <Row tone="danger" title={<Problem>{problem || note}</Problem>} />}
      </Group>
      <div className={styles.buttons}>
        <Button
          disabled={busy !== ""}
          onClick={() => {
            forget();
            onDone();
          }}
        >
          取消
        </Button>
        <Button type="submit" tone="main" disabled={busy !== ""}>
          保存
        </Button>
      </div>
    </Form>
  );
}
