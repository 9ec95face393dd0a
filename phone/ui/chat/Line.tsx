import { memo, type ReactNode, use, useMemo, useState } from "react";
import type { BotLine, CardLine, FormLine, UserLine } from "../../../src/renderer/app/model/lines.ts";
import { clockOf } from "../../../src/renderer/app/model/time.ts";
import {
  groups,
  justLanded,
  mineOf,
  reactionKey,
  useReactions,
} from "../../../src/renderer/app/surroundings/reactions.ts";
import { CardView } from "../../../src/renderer/ui/cards/CardView.tsx";
import { AskCard, DeviceCard, FormCard } from "../../../src/renderer/ui/cards/lines.tsx";
import { TrailLine } from "../../../src/renderer/ui/cards/TrailLine.tsx";
import { Stamp } from "../../../src/renderer/ui/chat/Stamp.tsx";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import { useBot, usePage } from "../../../src/renderer/ui/kit/page.ts";
import { BotBody } from "../../../src/renderer/ui/message/BotBody.tsx";
import { QuotePill } from "../../../src/renderer/ui/message/QuotePill.tsx";
import { ReactionRow } from "../../../src/renderer/ui/message/ReactionRow.tsx";
import { ReactPicker } from "../../../src/renderer/ui/message/ReactPicker.tsx";
import { nameColor } from "../../../src/renderer/ui/message/Speaker.tsx";
import { UserBody } from "../../../src/renderer/ui/message/UserBody.tsx";
import { useOps } from "../../store/store.ts";
import styles from "./Line.module.css";
import { usePress } from "./press.ts";
import type { Row } from "./rows.ts";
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

/** What a member of a room said, with their face and name. */
export function Spoken({
  speaker = "",
  busy,
  children,
}: {
  speaker?: string;
  busy?: boolean;
  children: ReactNode;
}) {
  const who = useBot(speaker);
  if (!who) return children;
  return (
    <div className={styles.spoken}>
      <Avatar look={who.look} size={26} busy={busy} />
      <div className={styles.words}>
        <span style={{ color: nameColor(who.look.color) }}>
          <span className={styles.name}>{who.name}</span>
        </span>
        {children}
      </div>
    </div>
  );
}

function UserMessage({ line }: { line: UserLine }) {
  const { chat } = useChatActs();
  const key = reactionKey(chat, line.id);
  const chips = groups(key, line.reaction === undefined ? undefined : { emoji: line.reaction, mine: false });
  // What other devices sent can't be fetched here: it shows by its names.
  const shown = useMemo(() => ({ ...line, inbound: undefined }), [line]);
  return (
    <>
      {line.quote !== undefined && <QuotePill text={line.quote} />}
      <div className={styles.timed} title={line.at === undefined ? undefined : clockOf(line.at)}>
        <UserBody
          chat={chat}
          line={shown}
          badge={<ReactionRow groups={chips} side="user" reactKey={key} />}
        />
      </div>
    </>
  );
}

function BotMessage({ line }: { line: BotLine }) {
  const { chat } = useChatActs();
  const store = useOps();
  const key = reactionKey(chat, line.id);
  useReactions(key);
  const mine = mineOf(key, line.reaction);
  const chips = groups(key, mine === undefined ? undefined : { emoji: mine, mine: true });
  const react = (emoji: string) => store.react(chat, line, emoji === mine ? undefined : emoji);
  // A text that only names one of the line's files says nothing.
  const named = line.files.includes(line.text.trim());
  return (
    <>
      <BotBody
        text={named ? "" : line.text}
        assets={line.assets ?? line.files.map((name) => ({ name, image: false }))}
        home={key}
        badge={
          <ReactionRow
            groups={chips}
            side="bot"
            reactKey={key}
            landed={(emoji) => justLanded(key, emoji)}
            onToggle={react}
          />
        }
      />
      {line.text && <Tools line={line} mine={mine} onReact={react} />}
    </>
  );
}

function Tools({ line, mine, onReact }: { line: BotLine; mine?: string; onReact(emoji: string): void }) {
  const { chat } = useChatActs();
  const store = useOps();
  const [picker, setPicker] = useState<Point & { up: boolean }>();
  const [copied, setCopied] = useState(false);
  const copy = async () => {
    await navigator.clipboard.writeText(line.text);
    setCopied(true);
    setTimeout(() => setCopied(false), 1200);
  };
  return (
    <div className={styles.tools} data-open={picker ? "" : undefined}>
      {line.at !== undefined && <time>{clockOf(line.at)}</time>}
      <IconButton
        name="smile"
        label="加个表情"
        size={32}
        onPointerDown={(event) => picker && event.stopPropagation()}
        onClick={({ currentTarget }) => {
          const { left, top, bottom } = currentTarget.getBoundingClientRect();
          const up = innerHeight - bottom < 200;
          setPicker(picker ? undefined : { x: left, y: up ? top - 6 : bottom + 6, up });
        }}
      />
      <IconButton name="reply" label="回复" size={32} onClick={() => store.reply(chat, line)} />
      <IconButton
        name={copied ? "check" : "copy"}
        label={copied ? "已复制" : "复制"}
        size={32}
        onClick={() => copy().catch(() => {})}
      />
      {picker && (
        <ReactPicker
          at={picker}
          up={picker.up}
          marked={mine ? [mine] : []}
          onPick={onReact}
          onClose={() => setPicker(undefined)}
        />
      )}
    </div>
  );
}
