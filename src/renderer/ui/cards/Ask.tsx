import { useId } from "react";
import { list, shape, string } from "../../../shared/read.ts";
import type { Ask } from "../../app/model/lines.ts";
import { Button } from "../kit/Button.tsx";
import { useWritten } from "../kit/Field.tsx";
import { composing } from "../kit/keyboard.ts";
import { useWords } from "../kit/words.ts";
import styles from "./Ask.module.css";
import { useFormer } from "./former.ts";
import { Frame, Note } from "./parts/Frame.tsx";
import { Option, Options, without } from "./parts/Options.tsx";
import { useSettled } from "./settled.ts";

export interface AskCardProps {
  ask: Ask;
  answer?: string;
  /** It may still be answered. */
  open: boolean;
  onAnswer(text: string): void;
}

interface Picks {
  picked: readonly string[];
  own: string;
}

const nothing: Picks = { picked: [], own: "" };
const readPicks = shape({ picked: (labels) => list(labels).map(string), own: string });

const letter = (index: number): string => String.fromCharCode(65 + index);

/** A question with answers to pick from. */
export function AskCard(props: AskCardProps) {
  return props.answer === undefined ? (
    <Asked {...props} />
  ) : (
    <Answered ask={props.ask} answer={props.answer} />
  );
}

function Asked({ ask, open, onAnswer }: AskCardProps) {
  const { question, options, multi, allowCustom } = ask;
  const [{ picked, own }, set, forget] = useWords("answer", nothing, readPicks);
  useFormer(ask, set, readPicks);
  const group = useId();
  const [written, writing] = useWritten();
  const text = own.trim();
  const settled = useSettled(open);

  const answer = (text: string) => {
    forget();
    onAnswer(text);
  };
  const choose = (label: string) => {
    if (!multi) answer(label);
    else set({ own, picked: picked.includes(label) ? without(picked, label) : [...picked, label] });
  };
  const answerOwn = () => {
    if (open && text) answer(text);
  };

  return (
    <Frame label={question} className={styles.ask}>
      <b>{question}</b>
      <Options label={question} className={styles.options}>
        {options.map(({ label, description }, index) => {
          const chosen = picked.includes(label);
          return (
            <Option
              key={label}
              className={styles.option}
              group={multi ? undefined : group}
              chosen={chosen}
              disabled={!open}
              early={!multi && !settled}
              onChoose={() => choose(label)}
            >
              <Badge on={chosen}>{letter(index)}</Badge>
              <span className={styles.words}>
                {label}
                {description && <small>{description}</small>}
              </span>
            </Option>
          );
        })}
      </Options>
      {(open || written) && allowCustom && (
        <div className={styles.own}>
          <Badge on={text !== ""}>{letter(options.length)}</Badge>
          <input
            value={own}
            {...writing}
            placeholder="或者自己写…"
            aria-label="或者自己写"
            onChange={(event) => set({ picked, own: event.target.value })}
            onKeyDown={(event) => {
              if (event.key === "Enter" && !composing(event)) answerOwn();
            }}
          />
          {text && (
            <Button tone="main" size={28} disabled={!open} onClick={answerOwn}>
              发送
            </Button>
          )}
        </div>
      )}
      {open && multi && !text && (
        <Button
          tone="main"
          className={styles.done}
          disabled={picked.length === 0}
          onClick={() => answer(picked.join("、"))}
        >
          {picked.length > 0 ? `选好了（${picked.length}）` : "选好了"}
        </Button>
      )}
      {!open && <Note tone="quiet">已经过去了</Note>}
    </Frame>
  );
}

function Answered({ ask: { question, options }, answer }: { ask: Ask; answer: string }) {
  const pieces = new Set(answer.split("、"));
  const chosen = options.flatMap(({ label }, index) => (pieces.has(label) ? [[letter(index), label]] : []));
  const rows = chosen.length > 0 ? chosen : [["✎", answer]];
  return (
    <Frame label={question} className={styles.answered}>
      <p>{question}</p>
      {rows.map(([mark, text]) => (
        <div key={mark} className={styles.row}>
          <Badge on>{mark}</Badge>
          <span>{text}</span>
        </div>
      ))}
    </Frame>
  );
}

const Badge = ({ on, children }: { on: boolean; children: string | undefined }) => (
  <span className={styles.badge} data-on={on || undefined} aria-hidden="true">
    {children}
  </span>
);
