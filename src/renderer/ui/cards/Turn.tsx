import { useState } from "react";
import { sessionQuote, type TurnNote, turnState } from "../../app/model/fences.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { Markdown } from "../message/Markdown.tsx";
import { useBeginning } from "./beginning.ts";
import { joined } from "./parts/card-texts.ts";
import { Actions, Frame } from "./parts/Frame.tsx";
import { Mark } from "./SessionMark.tsx";
import { useSettled } from "./settled.ts";
import styles from "./Turn.module.css";

export interface TurnCardProps {
  note: TurnNote;
  /** The person's next message is for what the text names. */
  onQuote(text: string): void;
  onSend(text: string): void;
}

const toneOf = ({ kind, question }: TurnNote) => {
  if (kind === "error") return "error";
  return kind === "perm" || kind === "ask" || question ? "waiting" : "done";
};

const signs = { error: "!", waiting: "?", done: <Icon name="check" size={14} /> };

/** What a coding session did in its last turn, or what it asks. */
export function TurnCard({ note, onQuote, onSend }: TurnCardProps) {
  const { kind, tag, project, title, summary, question, options, body } = note;
  const [opened, setOpened] = useState(false);
  // What a press approves stands there whole.
  const asks = kind === "perm";
  const expanded = opened || asks;
  const answerable = options.length > 0 || asks;
  const inHead = (words = "") => words !== "" && (!expanded || (answerable && !body.includes(words)));
  const tone = toneOf(note);
  const settled = useSettled(note);
  const { act } = useActing();
  const [card, leads] = useBeginning();
  // A second press may count for what the session asks next.
  const say = (words: string) => act(words, async () => onSend(`${tag} ${words}`));
  // Each answer but no may let the session do what it asks for.
  const agree = (words: string) => (asks && leads()) || say(words);
  return (
    <Frame label={title || project || tag} ref={card}>
      <button
        type="button"
        className={styles.head}
        title="回复这个会话"
        onClick={() => onQuote(sessionQuote(note))}
      >
        <Mark tone={tone}>{asks ? <Icon name="hand" size={14} /> : signs[tone]}</Mark>
        <span className={styles.words}>
          <b>{title || project}</b>
          <small>{joined(project, tag, turnState(note))}</small>
          {inHead(summary) && <span>{summary}</span>}
          {inHead(question) && <span className={styles.question}>{question}</span>}
        </span>
        <Icon name="reply" size={14} />
      </button>
      {expanded && body && (
        <div className={styles.body} data-asks={asks || undefined}>
          <Markdown text={body} />
        </div>
      )}
      {answerable && (
        <Actions className={styles.rest}>
          {options.map((option) => (
            <Button key={option} className={styles.option} early={!settled} onClick={() => agree(option)}>
              {option}
            </Button>
          ))}
          {asks && (
            <>
              <Button early={!settled} onClick={() => say("拒绝")}>
                拒绝
              </Button>
              <Button tone="main" early={!settled} onClick={() => agree("批准")}>
                批准
              </Button>
            </>
          )}
        </Actions>
      )}
      {!asks && body.length > summary.length + 24 && (
        <button
          type="button"
          className={styles.more}
          aria-expanded={opened}
          onClick={() => setOpened(!opened)}
        >
          {opened ? "收起" : "展开全文"}
          <Icon name="down" size={12} />
        </button>
      )}
    </Frame>
  );
}
