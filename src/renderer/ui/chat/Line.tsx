import { memo } from "react";
import type { NoticeLine } from "../../app/model/lines.ts";
import { CardView } from "../cards/CardView.tsx";
import { AskCard, DeviceCard, FormCard, SessionsCard, TurnCard } from "../cards/lines.tsx";
import { TrailLine } from "../cards/TrailLine.tsx";
import { WordButton } from "../kit/Button.tsx";
import { ReplyThreads } from "../threads/ReplyThreads.tsx";
import { ThreadCard } from "../threads/ThreadCard.tsx";
import styles from "./Line.module.css";
import { BotMessage, UserMessage } from "./Message.tsx";
import type { Row } from "./rows.ts";
import { Spoken } from "./Spoken.tsx";
import { Stamp } from "./Stamp.tsx";
import { useView } from "./view.ts";

/** One line of the chat, with what stands above and below it. */
export const Line = memo(function Line({ row }: { row: Row }) {
  const { line, key, gap, stamp, news, trails } = row;
  const { chat } = useView();
  const message = !row.running && (line.role === "user" || line.role === "bot");
  return (
    <>
      {news && <p className={styles.news}>新消息</p>}
      {stamp !== undefined && <Stamp at={stamp} />}
      <div
        className={styles.line}
        style={gap > 0 ? { marginTop: gap } : undefined}
        data-row={key}
        data-line={message ? line.id : undefined}
        data-side={message ? line.role : undefined}
        data-at={message && line.at ? line.at : undefined}
        // The sides tell only the eyes who speaks.
        {...(message && { role: "group", "aria-label": line.role === "user" ? "你" : "Bot" })}
      >
        <Body row={row} />
        {row.threaded && (
          <ReplyThreads bot={chat} line={line.id} side={line.role === "user" ? "user" : "bot"} />
        )}
      </div>
      {trails?.map(({ id, at, outcome, title }) => (
        <TrailLine key={`${at} ${id}`} outcome={outcome} title={title} />
      ))}
    </>
  );
});

function Body({ row }: { row: Row }) {
  const view = useView();
  const { chat, store, onPanel } = view;
  const { line, open = false } = row;
  const send = (text: string) => view.send(text, line);
  const quote = (text: string) => store.reply(chat, { id: `${line.id}:${text}`, text });
  switch (line.role) {
    case "user":
      return <UserMessage line={line} looking={row.looking} />;
    case "bot":
      return (
        <Spoken row={row} speaker={line.speaker}>
          <BotMessage line={line} running={row.running} />
        </Spoken>
      );
    case "notice":
      return <Notice line={line} open={open} />;
    case "card": {
      const speaker = view.room ? (line.speaker ?? "") : chat;
      return (
        <Spoken row={row} speaker={line.speaker}>
          <CardView
            card={line.card}
            place={{
              chat,
              bot: speaker,
              live: open,
              answer: row.answer,
              told: true,
              send,
              openEntry: (index) => view.set({ page: { line: line.id, index } }),
              openBot: view.openChat,
              watch: () => store.watch(speaker),
              publish: store.publishTemplate,
            }}
          />
        </Spoken>
      );
    }
    case "thread":
      return (
        <Spoken row={row} speaker={line.speaker}>
          <ThreadCard line={line} bot={chat} />
        </Spoken>
      );
    case "ask":
      return <AskCard ask={line.ask} answer={row.answer} open={open} onAnswer={send} />;
    case "form":
      return (
        <FormCard
          form={line.form}
          answered={line.answered || row.answer !== undefined}
          open={open}
          onSubmit={send}
        />
      );
    case "turn":
      return <TurnCard note={line.note} onQuote={quote} onSend={send} />;
    case "sessions":
      return <SessionsCard board={line.board} onQuote={quote} onDraft={view.addToDraft} onSend={send} />;
    case "device":
      return (
        <DeviceCard
          use={row.over ? { ...line.use, ...unheard } : line.use}
          onSettings={() => onPanel({ kind: "settings", focus: "permissions" })}
        />
      );
    default:
      return null;
  }
}

const unheard = { state: "failed", note: "停下来了，没有等到结果" } as const;

const undoSkills = "撤销刚才自动记下的技能改动";

function Notice({ line, open }: { line: NoticeLine; open: boolean }) {
  const view = useView();
  return (
    <p className={styles.notice}>
      {line.text}
      {line.undo && open && <WordButton onClick={() => view.send(undoSkills)}>撤销</WordButton>}
    </p>
  );
}
