import { memo, use, useState } from "react";
import { homeOfLine, speakerOf } from "../../../src/renderer/app/model/lines.ts";
import type { Entry } from "../../../src/renderer/app/model/listings.ts";
import { LineView } from "../../../src/renderer/ui/cards/LineView.tsx";
import { Trails } from "../../../src/renderer/ui/cards/TrailLine.tsx";
import { Stamp } from "../../../src/renderer/ui/chat/Stamp.tsx";
import { begin } from "../../../src/renderer/ui/entry/begin.ts";
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import { WordsOf } from "../../../src/renderer/ui/kit/words.ts";
import { useOps } from "../../store/store.ts";
import styles from "./Line.module.css";
import { BotMessage, UserMessage } from "./Message.tsx";
import { usePress } from "./press.ts";
import type { Row } from "./rows.ts";
import { Spoken } from "./Spoken.tsx";
import { Found, Resting, useChatActs } from "./view.ts";

const Hotels = opened(async () => (await import("./Hotels.tsx")).Hotels);

/** One line of the chat, with what stands above and below it. */
export const Line = memo(function Line({ row }: { row: Row }) {
  const { chat, openMenu } = useChatActs();
  const { line, stamp, trails } = row;
  const message = line.role === "user" || line.role === "bot";
  const hit = use(Found) === line.id;
  const press = usePress((at) => openMenu(at, line));
  return (
    <>
      {stamp !== undefined && (
        <div className={styles.stamp}>
          <Stamp at={stamp} />
        </div>
      )}
      <div
        className={styles.line}
        data-line={line.id}
        data-row={row.key}
        data-side={line.role === "user" ? "user" : undefined}
        data-hit={hit || undefined}
        {...(message && {
          "data-touchable": "",
          // The sides tell only the eyes who speaks.
          role: "group",
          "aria-label": line.role === "user" ? "你" : "Bot",
          ...press,
        })}
      >
        <WordsOf value={homeOfLine(chat, line)}>
          <Body row={row} />
        </WordsOf>
      </div>
      {trails && <Trails trails={trails} />}
    </>
  );
});

function Body({ row: { line, answer, last } }: { row: Row }) {
  const { chat, room, send, openBot } = useChatActs();
  const store = useOps();
  const resting = use(Resting);
  const [entry, openEntry] = useState<Entry>();
  const speaker = speakerOf(line);
  const bot = room ? (speaker ?? "") : chat;
  const reply = (text: string) => send(text, line);
  const current = line.role !== "notice" && (line.role !== "ask" || last === true);
  return (
    <Spoken speaker={speaker}>
      <LineView
        line={line}
        place={{
          chat,
          bot,
          live: resting && current,
          answer,
          message: (line) =>
            line.role === "user" ? <UserMessage line={line} /> : <BotMessage line={line} />,
          send: reply,
          quote: (text) => store.reply(chat, { ...line, text }),
          write: (text) => begin(store, chat, text),
          openEntry,
          openBot,
          watch: () => store.watch(bot),
        }}
      />
      {entry !== undefined && line.role === "card" && line.card.kind === "listing" && (
        <Hotels
          listing={line.card.listing}
          first={entry}
          onSend={reply}
          onClose={() => openEntry(undefined)}
        />
      )}
    </Spoken>
  );
}
