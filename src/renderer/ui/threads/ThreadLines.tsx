import { memo, type ReactNode, type RefObject, useState } from "react";
import { record, text } from "../../../shared/read.ts";
import { type Asset, type BotLine, type ChatLine, keyOfLine, type UserLine } from "../../app/model/lines.ts";
import { useOps } from "../../app/store/store.ts";
import { reactionKey } from "../../app/surroundings/reactions.ts";
import { AskCard } from "../cards/lines.tsx";
import { WordButton } from "../kit/Button.tsx";
import { usePage } from "../kit/page.ts";
import { WordsOf } from "../kit/words.ts";
import { accessIn, assetsOf, textOf } from "../message/access.ts";
import { BotBody } from "../message/BotBody.tsx";
import { SendNote } from "../message/SendNote.tsx";
import { UserText } from "../message/UserText.tsx";
import { briefOf } from "./rules.ts";
import styles from "./ThreadLines.module.css";

export interface ThreadLinesProps {
  threadKey: string;
  lines: readonly ChatLine[];
  /** The Bot began it; the first message is what it was told to do. */
  task: boolean;
  /** The Bot is at work there. */
  busy: boolean;
  /** Around all but that. */
  content: RefObject<HTMLDivElement | null>;
  /** What is still coming. */
  children: ReactNode;
}

/** What was said in a thread. */
export function ThreadLines({ threadKey, lines, task, busy, content, children }: ThreadLinesProps) {
  const [first] = lines;
  const brief = task && first?.role === "user" ? first : undefined;
  return (
    <>
      {brief && <Brief text={brief.text} />}
      <div ref={content}>
        {lines.map((line, index) =>
          line === brief ? null : (
            <article
              key={keyOfLine(line)}
              className={styles.line}
              data-side={line.role === "user" ? "user" : "bot"}
              aria-label={line.role === "user" ? "你" : "Bot"}
              style={{ marginTop: index === 0 ? 0 : lines[index - 1]!.role === line.role ? 4 : 14 }}
            >
              <WordsOf value={`${threadKey} ${line.id}`}>
                <Line threadKey={threadKey} line={line} answer={answerIn(lines, index)} busy={busy} />
              </WordsOf>
            </article>
          ),
        )}
        {children}
      </div>
    </>
  );
}

/** What the person said to a question, if they did. */
function answerIn(lines: readonly ChatLine[], index: number): string | undefined {
  const line = lines[index]!;
  if (line.role !== "ask") return undefined;
  const next = lines.slice(index).find((one) => one.role === "user" && one.send?.state !== "failed");
  return line.answer ?? (next?.role === "user" ? next.text : undefined);
}

interface LineProps {
  threadKey: string;
  line: ChatLine;
  answer?: string;
  busy: boolean;
}

const Line = memo(function Line({ threadKey, line, answer, busy }: LineProps) {
  const store = useOps();
  switch (line.role) {
    case "user":
      return <Mine threadKey={threadKey} line={line} />;
    case "bot":
      return <Said threadKey={threadKey} line={line} />;
    case "ask":
      return (
        <AskCard
          ask={line.ask}
          answer={answer}
          open={!busy}
          onAnswer={(text) => void store.sendThread(threadKey, text)}
        />
      );
    default:
      return <p className={styles.elsewhere}>{`（${cardName(line)}，线程里看不了）`}</p>;
  }
});

/** What a card is, by the name that it has. */
function cardName(line: ChatLine): string {
  const { title, name } = record(line.role === "card" && line.card);
  const own = text(title) || text(name);
  return own ? `卡片「${own}」` : "一张卡片";
}

/** What the Bot said or sent in the thread; its files belong to the thread's own session. */
function Said({ threadKey, line }: { threadKey: string; line: BotLine }) {
  const page = usePage();
  const access = accessIn(page, threadKey, line);
  const open = (asset: Asset) =>
    page.preview?.({
      name: asset.name,
      load: () => access.read(asset),
      save: () => access.onSave(asset),
      aside: true,
    });
  return (
    <BotBody
      text={textOf(line)}
      assets={assetsOf(line)}
      home={reactionKey(threadKey, line.id)}
      {...access}
      onOpen={open}
      onMedia={open}
    />
  );
}

function Mine({ threadKey, line }: { threadKey: string; line: UserLine }) {
  const store = useOps();
  const { id, quote, text, send } = line;
  return (
    <>
      {quote !== undefined && <p className={styles.quote}>{quote}</p>}
      <div className={styles.bubble}>
        <UserText text={text} />
      </div>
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
function Brief({ text }: { text: string }) {
  const brief = briefOf(text);
  const [open, setOpen] = useState(false);
  const long = isLong(brief);
  return (
    <section className={styles.brief}>
      <h3>任务说明</h3>
      <p data-cut={(long && !open) || undefined}>{brief}</p>
      {long && <WordButton onClick={() => setOpen(!open)}>{open ? "收起" : "展开"}</WordButton>}
    </section>
  );
}
