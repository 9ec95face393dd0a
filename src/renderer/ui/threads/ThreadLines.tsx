import { memo, type ReactNode, type RefObject, useState } from "react";
import type { ChatLine, UserLine } from "../../app/model/lines.ts";
import { useStore } from "../../app/store/store.ts";
import { WordButton } from "../kit/Button.tsx";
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
  /** Around all but that. */
  content: RefObject<HTMLDivElement | null>;
  /** What is still coming. */
  children: ReactNode;
}

/** The same before and after the gateway has given a message its own id. */
export const keyOfLine = (line: ChatLine): string => (line.role === "user" && line.nonce) || line.id;

/** What was said in a thread. */
export function ThreadLines({ threadKey, lines, task, content, children }: ThreadLinesProps) {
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
              <Line threadKey={threadKey} line={line} />
            </article>
          ),
        )}
        {children}
      </div>
    </>
  );
}

const Line = memo(function Line({ threadKey, line }: { threadKey: string; line: ChatLine }) {
  if (line.role === "user") return <Mine threadKey={threadKey} line={line} />;
  if (line.role === "bot") return <ThreadText text={line.text} />;
  return <p className={styles.elsewhere}>（这里有一张卡片，去主对话里看）</p>;
});

const ThreadText = ({ text }: { text: string }) => <BotBody text={text} home="" />;

function Mine({ threadKey, line }: { threadKey: string; line: UserLine }) {
  const [, store] = useStore(() => undefined);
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
