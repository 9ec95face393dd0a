import { useState } from "react";
import { flushSync } from "react-dom";
import { string } from "../../../shared/read.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { writes } from "../kit/keyboard.ts";
import { Group, Row } from "../kit/Settings.tsx";
import { useWords } from "../kit/words.ts";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";

const most = 50;

export type EditRules = (rules: readonly string[]) => string[];

interface RuleListProps {
  title: string;
  id: string;
  note: string;
  placeholder: string;
  rules: readonly string[];
  /** What has to be known of one. */
  noteOf?(rule: string): string | false;
  /** Ends once this computer has kept them. */
  onChange(edit: EditRules): Promise<void>;
}

/** Rules in the person's own words. */
export function RuleList({ title, id, note, placeholder, rules, noteOf, onChange }: RuleListProps) {
  const [text, setText, forget] = useWords(id, "", string);
  /** Undefined until the person has begun or ended here. */
  const [writing, setWriting] = useState<boolean>();
  const { problem, beside } = useActing();
  const add = () => {
    const rule = text.trim();
    if (!rule) return;
    forget();
    setWriting(false);
    const keep = async () => {
      try {
        await onChange((now) => [...now, rule].slice(0, most));
      } catch (error) {
        setText((now) => now || rule);
        setWriting(true);
        throw error;
      }
    };
    void beside(keep, undefined, `没加上「${rule}」`);
  };
  const remove = (rule: string) =>
    beside(() => onChange((now) => now.filter((one) => one !== rule)), undefined, "没移除");
  const hint = rules.length === 0 ? "还没有" : rules.length >= most && `最多 ${most} 条，先移除几条再加`;
  return (
    <Group title={title} id={id} note={problem ? <Problem>{problem}</Problem> : note}>
      {rules.map((rule, index) => (
        <Row key={index} title={rule} note={noteOf?.(rule)}>
          <Button size={28} aria-label={`移除「${rule}」`} onClick={() => void remove(rule)}>
            移除
          </Button>
        </Row>
      ))}
      {(writing ?? text !== "") ? (
        <Row
          title={
            <Field
              autoFocus={writing}
              className={styles.rule}
              aria-label={title}
              value={text}
              placeholder={placeholder}
              onChange={({ target }) => setText(target.value)}
              onEnter={add}
              onEscape={() => setWriting(false)}
            />
          }
        >
          <Button size={28} disabled={!text.trim()} onClick={add}>
            加上
          </Button>
        </Row>
      ) : (
        <Row title={<span className={styles.value}>{hint}</span>}>
          <Button
            key="add"
            size={28}
            aria-description={title}
            // The field that just closed had the focus.
            autoFocus={writing === false}
            disabled={rules.length >= most}
            onClick={() => setWriting(true)}
            // Several are written in a row.
            onKeyDown={(event) => writes(event.nativeEvent) && flushSync(() => setWriting(true))}
          >
            添加
          </Button>
        </Row>
      )}
    </Group>
  );
}
