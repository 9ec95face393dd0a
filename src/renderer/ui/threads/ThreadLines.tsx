import { memo, type ReactNode, type RefObject, useMemo, useState } from "react";
import { type Asset, type BotLine, type ChatLine, homeOfLine, type UserLine } from "../../app/model/lines.ts";
import type { Entry, Listing } from "../../app/model/listings.ts";
import type { PreviewSource } from "../../app/model/preview.ts";
import { leadsBack, quoted } from "../../app/model/quoted.ts";
import { idOf } from "../../app/model/session-keys.ts";
import { isMessage } from "../../app/model/written.ts";
import type { Store } from "../../app/store/ops.ts";
import { useOps } from "../../app/store/store.ts";
import { groups, justLanded, mineOf, reactionKey, useReactions } from "../../app/surroundings/reactions.ts";
import { LineView } from "../cards/LineView.tsx";
import { Stamp } from "../chat/Stamp.tsx";
import type { Row } from "../chat/useRows.ts";
import { WordButton } from "../kit/Button.tsx";
import { isSmall } from "../kit/narrow.ts";
import { type PageAccess, PageOf, usePage } from "../kit/page.ts";
import { WordsOf } from "../kit/words.ts";
import { accessIn, assetsOf, textOf } from "../message/access.ts";
import { BotBody } from "../message/BotBody.tsx";
import { chipsWidth } from "../message/chips.ts";
import { assetUrl, holdAsset } from "../message/media.ts";
import { QuotePill } from "../message/QuotePill.tsx";
import { ReactionRow } from "../message/ReactionRow.tsx";
import { Seg } from "../message/Seg.tsx";
import { SendNote } from "../message/SendNote.tsx";
import { Tools } from "../message/Tools.tsx";
import { UserText } from "../message/UserText.tsx";
import type { AnswerHandle } from "./Answer.tsx";
import { briefOf } from "./rules.ts";
import { ThreadCard } from "./ThreadCard.tsx";
import styles from "./ThreadLines.module.css";

interface ThreadLinesProps {
  threadKey: string;
  bot: string;
  rows: readonly Row[];
  /** The first message is what a Bot was told to do. */
  task: boolean;
  answer: RefObject<AnswerHandle | null>;
  /** Opens one entry of a listing, or all of them. */
  onEntry(listing: Listing, entry: Entry): void;
  /** What is still coming. */
  children: ReactNode;
}

/** A page that asks in the thread about what was opened there. */
function useThreadPage(thread: string): PageAccess {
  const page = usePage();
  return useMemo(
    () => ({ ...page, preview: page.preview && ((source) => page.preview!({ ...source, thread })) }),
    [page, thread],
  );
}

/** What was said in a thread. */
export function ThreadLines({ rows, task, children, ...place }: ThreadLinesProps) {
  const [first] = rows;
  const brief = task && first?.line.role === "user" ? first : undefined;
  return (
    <PageOf value={useThreadPage(place.threadKey)}>
      {brief?.line.role === "user" && <Brief row={brief.key} text={brief.line.text} />}
      {rows.map((row) => (row === brief ? null : <Line key={row.key} row={row} {...place} />))}
      {children}
    </PageOf>
  );
}

interface LineProps extends Pick<ThreadLinesProps, "threadKey" | "bot" | "answer" | "onEntry"> {
  row: Row;
}

const Line = memo(function Line({ row, threadKey, bot, answer, onEntry }: LineProps) {
  const store = useOps();
  const { follow } = usePage();
  const { line, key, gap, stamp, open = false } = row;
  const reply = (words: string) => answer.current?.quote(words);
  return (
    <>
      {stamp !== undefined && <Stamp at={stamp} />}
      <article
        className={styles.line}
        data-row={key}
        data-line={isMessage(line) ? line.id : undefined}
        data-side={line.role === "user" ? "user" : "bot"}
        aria-label={line.role === "user" ? "你" : "Bot"}
        style={{ marginTop: gap }}
      >
        <WordsOf value={homeOfLine(threadKey, line)}>
          <LineView
            line={line}
            place={{
              chat: threadKey,
              bot,
              live: open,
              answer: row.answer,
              over: row.over,
              message: (line) =>
                line.role === "user" ? (
                  <Mine threadKey={threadKey} line={line} onReply={reply} />
                ) : (
                  <Said threadKey={threadKey} line={line} onReply={reply} />
                ),
              task: (line) => <ThreadCard line={line} bot={bot} />,
              send(text) {
                answer.current?.goOn();
                return store.sendThread(threadKey, text, line.id);
              },
              goOn: () => answer.current?.goOn(),
              quote: (text) => answer.current?.quote(text),
              write: (text) => answer.current?.write(text),
              openEntry: (entry) =>
                line.role === "card" && line.card.kind === "listing" && onEntry(line.card.listing, entry),
              openBot: (id) => follow(`halvexbot://bot?id=${id}`),
              watch: () => store.watch(bot),
              templates: store,
            }}
          />
        </WordsOf>
      </article>
    </>
  );
});

interface MessageProps<L> {
  threadKey: string;
  line: L;
  onReply(words: string): void;
}

/** What the Bot said or sent in the thread; its files belong to the thread's own session. */
function Said({ threadKey, line, onReply }: MessageProps<BotLine>) {
  const { host, preview } = usePage();
  const store = useOps();
  const access = accessIn({ host }, threadKey, line);
  const home = reactionKey(threadKey, line.id);
  useReactions(home);
  const chips = groups(home, line.reaction === undefined ? undefined : { emoji: line.reaction, mine: true });
  const mine = mineOf(home, line.reaction);
  const react = (emoji?: string) => store.react(threadKey, line, emoji);
  const assets = assetsOf(line);
  const sourceOf = (asset: Asset): PreviewSource => ({
    name: asset.name,
    load: () => access.read(asset),
    save: () => access.onSave(asset),
    ...(asset.video && {
      video: true,
      address: () => assetUrl(asset, home, access.read),
      hold: () => holdAsset(asset, home),
    }),
  });
  const play = (asset: Asset) => {
    const visuals = assets.filter(({ image, video }) => image || video);
    preview?.({ ...sourceOf(asset), among: { all: visuals.map(sourceOf), at: visuals.indexOf(asset) } });
  };
  return (
    <BotBody
      text={textOf(line)}
      assets={assets}
      home={home}
      {...access}
      onOpen={(asset) => preview?.(sourceOf(asset))}
      onMedia={play}
      badge={
        <ReactionRow
          groups={chips}
          side="bot"
          reactKey={home}
          landed={(emoji) => justLanded(home, emoji)}
          onToggle={(emoji) => react(emoji === mine ? undefined : emoji)}
        />
      }
      tools={(text, last) => (
        <Tools
          side="bot"
          text={text}
          id={line.id}
          reaction={mine}
          onReact={react}
          onReply={() => onReply(text)}
          shifted={last ? chipsWidth(chips) : 0}
        />
      )}
    />
  );
}

const strides = 10;

/** Leads to the message that is answered; with its first one a thread answers a message of the chat. */
async function showQuoted(store: Store, threadKey: string, { id, quote = "" }: UserLine): Promise<void> {
  const { threads, threadLines } = store.snapshot();
  const chat = threads[threadKey]?.bot ?? idOf(threadKey) ?? "";
  const from = threads[threadKey]?.from;
  if (from !== undefined && threadLines[threadKey]?.[0]?.id === id) {
    if (isSmall()) store.openThread();
    return store.reveal(chat, from);
  }
  const find = (lines: readonly ChatLine[]) => quoted(lines, id, quote);
  const line = await store.findEarlier(threadKey, find, { strides }).catch(() => undefined);
  if (line) store.reveal(chat, line.id, threadKey);
  else store.fault(threadKey, "原消息太早了，没翻到。");
}

function Mine({ threadKey, line, onReply }: MessageProps<UserLine>) {
  const store = useOps();
  const { id, quote, text, send, reaction } = line;
  const home = reactionKey(threadKey, id);
  useReactions(home);
  const chips = groups(home, reaction === undefined ? undefined : { emoji: reaction, mine: false });
  return (
    <>
      {quote !== undefined && (
        <QuotePill
          text={quote}
          onOpen={leadsBack(quote) ? () => void showQuoted(store, threadKey, line) : undefined}
        />
      )}
      <Seg
        side="user"
        badge={
          <ReactionRow
            groups={chips}
            side="user"
            reactKey={home}
            landed={(emoji) => justLanded(home, emoji)}
          />
        }
        tools={() => (
          <Tools side="user" text={text} id={id} onReply={() => onReply(text)} shifted={chipsWidth(chips)} />
        )}
      >
        <div className={styles.bubble}>
          <UserText text={text} />
        </div>
      </Seg>
      {send && (
        <SendNote
          send={send}
          onResend={() => store.resendInThread(threadKey, line)}
          onDiscard={() => store.discardInThread(threadKey, id)}
        />
      )}
    </>
  );
}

const isLong = (text: string): boolean => text.length > 120 || text.split("\n").length > 3;

/** What the Bot was told to do. */
function Brief({ row, text }: { row: string; text: string }) {
  const brief = briefOf(text);
  const [open, setOpen] = useState(false);
  const long = isLong(brief);
  return (
    <section className={styles.brief} data-row={row}>
      <h3>任务说明</h3>
      <p data-cut={(long && !open) || undefined}>{brief}</p>
      {long && <WordButton onClick={() => setOpen(!open)}>{open ? "收起" : "展开"}</WordButton>}
    </section>
  );
}
