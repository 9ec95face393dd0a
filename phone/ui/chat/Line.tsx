import { memo, use, useState } from "react";
import type { CardLine, FormLine } from "../../../src/renderer/app/model/lines.ts";
import { CardView } from "../../../src/renderer/ui/cards/CardView.tsx";
import { AskCard, DeviceCard, FormCard } from "../../../src/renderer/ui/cards/lines.tsx";
import { TrailLine } from "../../../src/renderer/ui/cards/TrailLine.tsx";
import { Stamp } from "../../../src/renderer/ui/chat/Stamp.tsx";
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import { usePage } from "../../../src/renderer/ui/kit/page.ts";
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
  const { openMenu } = useChatActs();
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
        <Body row={row} />
      </div>
      {trails?.map(({ id, outcome, title }) => (
        <TrailLine key={id} outcome={outcome} title={title} />
      ))}
    </>
  );
});

function Body({ row }: { row: Row }) {
  const { send } = useChatActs();
  const { follow } = usePage();
  const { line, answer } = row;
  switch (line.role) {
    case "user":
      return <UserMessage line={line} />;
    case "bot":
      return (
        <Spoken speaker={line.speaker}>
          <BotMessage line={line} />
        </Spoken>
      );
    case "ask":
      return (
        <AskCard ask={line.ask} answer={answer} open={use(Resting) && row.last === true} onAnswer={send} />
      );
    case "form":
      return <Form line={line} />;
    case "card":
      return (
        <Spoken speaker={line.speaker}>
          <Card line={line} answer={answer} />
        </Spoken>
      );
    case "device":
      return <DeviceCard use={line.use} onSettings={() => follow("halvexbot://settings?id=permissions")} />;
    case "notice":
      return <p className={styles.notice}>{line.text}</p>;
    default:
      return null;
  }
}

function Card({ line: { card, speaker = "" }, answer }: { line: CardLine; answer?: string }) {
  const { chat, room, send, openBot } = useChatActs();
  const store = useOps();
  const [entry, openEntry] = useState<number>();
  const live = use(Resting);
  const bot = room ? speaker : chat;
  const watch = () => store.watch(bot);
  return (
    <>
      <CardView
        card={card}
        place={{ chat, bot, live, answer, told: true, send, openEntry, openBot, watch }}
      />
      {entry !== undefined && card.kind === "listing" && (
        <Hotels listing={card.listing} first={entry} onClose={() => openEntry(undefined)} />
      )}
    </>
  );
}

/** A form can be handed in again when it did not get through. */
function Form({ line: { form, answered } }: { line: FormLine }) {
  const { send } = useChatActs();
  const [failures, setFailures] = useState(0);
  const submit = async (text: string) => {
    if (!(await send(text))) setFailures((count) => count + 1);
  };
  return <FormCard key={failures} form={form} answered={answered} open={use(Resting)} onSubmit={submit} />;
}
