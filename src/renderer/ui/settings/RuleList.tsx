import { useState } from "react";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";

const most = 50;

interface RuleListProps {
  title: string;
  id: string;
  note: string;
  placeholder: string;
  rules: readonly string[];
  onChange(edit: (rules: readonly string[]) => string[]): void;
}

/** Rules in the person's own words. */
export function RuleList({ title, id, note, placeholder, rules, onChange }: RuleListProps) {
  const [writing, setWriting] = useState<boolean>();
  const [text, setText] = useState("");
  const add = () => {
    if (!text.trim()) return;
    onChange((now) => [...now, text.trim()].slice(0, most));
    setText("");
    setWriting(false);
  };
  const hint = rules.length === 0 ? "还没有" : rules.length >= most && `最多 ${most} 条，先移除几条再加`;
  return (
    <Group title={title} id={id} note={note}>
      {rules.map((rule, index) => (
        <Row key={index} title={rule}>
          <Button
            size={28}
            aria-label={`移除「${rule}」`}
            onClick={() => onChange((now) => now.filter((one) => one !== rule))}
          >
            移除
          </Button>
        </Row>
      ))}
      {writing ? (
        <Row
          title={
            <Field
              autoFocus
              data-unsaved={text.trim() ? "" : undefined}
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
            // The field that just closed had the focus.
            autoFocus={writing === false}
            disabled={rules.length >= most}
            onClick={() => setWriting(true)}
          >
            添加
          </Button>
        </Row>
      )}
    </Group>
  );
}
