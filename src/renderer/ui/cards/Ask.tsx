import { useId, useLayoutEffect, useRef } from "react";
import { list, shape, string } from "../../../shared/read.ts";
import type { Ask } from "../../app/model/lines.ts";
import { Button } from "../kit/Button.tsx";
import { Copy } from "../kit/Copy.tsx";
import { useWritten } from "../kit/Field.tsx";
import { composing } from "../kit/keyboard.ts";
import { whenWritten } from "../kit/pauses.ts";
import { useWords } from "../kit/words.ts";
import styles from "./Ask.module.css";
import { Frame, Note, Readers } from "./parts/Frame.tsx";
import { Option, Options, without } from "./parts/Options.tsx";
import { useSettled } from "./settled.ts";

export interface AskCardProps {
  ask: Ask;
  answer?: string;
  /** All members of a room read what is said there. */
  room: boolean;
  /** It may still be answered. */
  open: boolean;
  onAnswer(text: string): void;
  /** Adds to what the person is writing to the Bot. */
  onWrite?(text: string): void;
}

interface Picks {
  picked: readonly string[];
  own: string;
}

const nothing: Picks = { picked: [], own: "" };
const readPicks = shape({ picked: (labels) => list(labels).map(string), own: string });

const letter = (index: number): string => String.fromCharCode(65 + index);

/** A question with answers to pick from. */
export function AskCard({ ask, answer, room, open, onAnswer, onWrite }: AskCardProps) {
  const { question, options, multi, allowCustom } = ask;
  const [{ picked, own }, set, forget] = useWords("answer", nothing, readPicks);
  const [written, writing] = useWritten();
  const asked = answer === undefined;
  const live = open && asked;
  const text = own.trim();
  /** What was begun is finished here, whoever has answered meanwhile. */
  const writes = allowCustom && (asked ? open || written : written && text !== "");

  const begun = useRef({ own, onWrite });
  begun.current = { own, onWrite };
  // They go on in the message: the card takes no answer any more.
  const astray = !asked && writes && onWrite !== undefined;
  useLayoutEffect(() => {
    if (!astray || !document.hasFocus()) return;
    whenWritten(() => {
      const { own, onWrite } = begun.current;
      onWrite?.(own);
      forget();
    });
  }, [astray, forget]);

  const say = (text: string) => {
    forget();
    onAnswer(text);
  };

  return (
    <Frame label={question} className={asked ? styles.ask : styles.answered}>
      {asked ? (
        <Asked
          ask={ask}
          open={open}
          picked={picked}
          onPick={(picked) => set({ own, picked })}
          onAnswer={say}
        />
      ) : (
        <Answered ask={ask} answer={answer} />
      )}
      {writes && (
        <div key="own" className={styles.own}>
          <Badge on={text !== ""}>{letter(options.length)}</Badge>
          <input
            value={own}
            {...writing}
            placeholder="或者自己写…"
            aria-label="或者自己写"
            onChange={(event) => set({ picked, own: event.target.value })}
            onKeyDown={(event) => {
              if (event.key === "Enter" && !composing(event) && live && text) say(text);
            }}
          />
          {text && asked && (
            <Button tone="main" size={28} disabled={!open} onClick={() => say(text)}>
              发送
            </Button>
          )}
        </div>
      )}
      {live && allowCustom && text && <Readers room={room} />}
      {live && multi && !text && (
        <Button
          tone="main"
          className={styles.done}
          disabled={picked.length === 0}
          onClick={() => say(picked.join("、"))}
        >
          {picked.length > 0 ? `选好了（${picked.length}）` : "选好了"}
        </Button>
      )}
      {!asked && text && !writes && (
        <div className={styles.unsent}>
          <Note tone="quiet">你写的没有发出去：{text}</Note>
          <Copy size={28} text={text}>
            拷贝
          </Copy>
        </div>
      )}
      {asked && !open && <Note tone="quiet">已经过去了</Note>}
    </Frame>
  );
}

interface AskedProps extends Pick<AskCardProps, "ask" | "open" | "onAnswer"> {
  picked: readonly string[];
  onPick(picked: readonly string[]): void;
}

function Asked({ ask: { question, options, multi }, open, picked, onPick, onAnswer }: AskedProps) {
  const group = useId();
  const settled = useSettled(open, options);
  const choose = (label: string) => {
    if (!multi) onAnswer(label);
    else onPick(picked.includes(label) ? without(picked, label) : [...picked, label]);
  };
  return (
    <>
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
    </>
  );
}

function Answered({ ask: { question, options }, answer }: { ask: Ask; answer: string }) {
  const pieces = new Set(answer.split("、"));
  const chosen = options.flatMap(({ label }, index) => (pieces.has(label) ? [[letter(index), label]] : []));
  const rows = chosen.length > 0 ? chosen : [["✎", answer]];
  return (
    <>
      <p>{question}</p>
      {rows.map(([mark, text]) => (
        <div key={mark} className={styles.row}>
          <Badge on>{mark}</Badge>
          <span>{text}</span>
        </div>
      ))}
    </>
  );
}

const Badge = ({ on, children }: { on: boolean; children: string | undefined }) => (
  <span className={styles.badge} data-on={on || undefined} aria-hidden="true">
    {children}
  </span>
);
