import { useMemo, useState } from "react";
import type { BotLine, UserLine } from "../../../src/renderer/app/model/lines.ts";
import { clockOf } from "../../../src/renderer/app/model/time.ts";
import {
  groups,
  justLanded,
  mineOf,
  reactionKey,
  useReactions,
} from "../../../src/renderer/app/surroundings/reactions.ts";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { usePage } from "../../../src/renderer/ui/kit/page.ts";
import { BotBody } from "../../../src/renderer/ui/message/BotBody.tsx";
import { QuotePill } from "../../../src/renderer/ui/message/QuotePill.tsx";
import { ReactionRow } from "../../../src/renderer/ui/message/ReactionRow.tsx";
import { ReactPicker } from "../../../src/renderer/ui/message/ReactPicker.tsx";
import { UserBody } from "../../../src/renderer/ui/message/UserBody.tsx";
import { type MediaItem, visualsOf } from "../../../src/renderer/ui/message/visuals.ts";
import { useOps } from "../../store/store.ts";
import styles from "./Line.module.css";
import { useChatActs } from "./view.ts";

/** A phone has nowhere to save a picture. */
const toLookAt = ({ save: _, ...item }: MediaItem): MediaItem => item;

/** What the person said, with the Bots' reactions. */
export function UserMessage({ line }: { line: UserLine }) {
  const { chat, openPictures } = useChatActs();
  const page = usePage();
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
          onMedia={(at) => openPictures(visualsOf(page, chat, shown, () => []).map(toLookAt), at)}
          badge={<ReactionRow groups={chips} side="user" reactKey={key} />}
        />
      </div>
    </>
  );
}

/** What a Bot said, with the person's reaction and what can be done with it. */
export function BotMessage({ line }: { line: BotLine }) {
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
