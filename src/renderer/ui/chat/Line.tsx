/*
 * Turns a row into what the chat shows for it: marks above, the line with its reply threads, and
 * trails below. Line puts the key, id, side and time of the row into data attributes, by which
 * code that works on page elements can recognise it. Body supplies LineView with the handlers
 * through which a card reaches the view and the store. The memo spares a line as long as its row
 * object stays the same.
 */
import { memo } from "react";
import { homeOfLine, speakerOf } from "../../app/model/lines.ts";
import { LineView } from "../cards/LineView.tsx";
import { Trails } from "../cards/TrailLine.tsx";
import { WordsOf } from "../kit/words.ts";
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
  // A reply still running is no message yet: it carries data-row, but no id, side, time or group
  // role.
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
        <WordsOf value={homeOfLine(chat, line)}>
          <Body row={row} />
        </WordsOf>
        {row.threaded && (
          <ReplyThreads bot={chat} line={line.id} side={line.role === "user" ? "user" : "bot"} />
        )}
      </div>
      {trails && <Trails trails={trails} />}
    </>
  );
});

function Body({ row }: { row: Row }) {
  const view = useView();
  const { chat, room, store } = view;
  const { line, running, looking, answer, over, open = false } = row;
  const speaker = speakerOf(line);
  // In a room the card belongs to whoever spoke, or to "" if the line names no speaker; otherwise
  // the chat is itself the bot.
  const bot = room ? (speaker ?? "") : chat;
  return (
    <Spoken row={row} speaker={speaker}>
      <LineView
        line={line}
        place={{
          chat,
          bot,
          live: open,
          answer,
          over,
          message: (line) =>
            line.role === "user" ? (
              <UserMessage line={line} looking={looking} />
            ) : (
              <BotMessage line={line} running={running} />
            ),
          task: (line) => <ThreadCard line={line} bot={bot} />,
          send: (text) => view.send(text, line),
          quote: (text) => store.reply(chat, { id: `${line.id}:${text}`, text }),
          write: view.addToDraft,
          openEntry: (entry) => view.set({ page: { line: line.id, entry } }),
          openBot: view.openChat,
          // In a room this watches the speaker, not the room.
          watch: () => store.watch(bot),
          templates: store,
        }}
      />
    </Spoken>
  );
}
