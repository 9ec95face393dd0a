import { useMemo } from "react";
import { awaitingIn } from "../../app/model/telling.ts";
import { useStore } from "../../app/store/store.ts";
import { Glyph } from "../kit/Icon.tsx";
import styles from "./ReplyThreads.module.css";

interface ReplyThreadsProps {
  bot: string;
  line: string;
  side: "bot" | "user";
}

/** The threads that were opened under a message. */
export function ReplyThreads({ bot, line, side }: ReplyThreadsProps) {
  const [all] = useStore((state) => state.threads);
  const [{ open, news, said }, store] = useStore(({ thread, threadNews, threadLines }) => ({
    open: thread,
    news: threadNews,
    said: threadLines,
  }));
  const threads = useMemo(
    () =>
      Object.values(all)
        .filter((thread) => thread.bot === bot && thread.from === line)
        .sort((one, other) => one.updatedAt - other.updatedAt),
    [all, bot, line],
  );
  if (threads.length === 0) return null;
  return (
    <div className={styles.chips} data-side={side}>
      {threads.map(({ key, title, status, closed, unsent }) => (
        <button
          key={key}
          type="button"
          className={styles.chip}
          aria-expanded={key === open}
          data-closed={closed}
          onClick={() => store.openThread(key === open ? undefined : key)}
        >
          <Glyph name="thread" size={12} />
          <span className={styles.title}>{title}</span>
          {unsent ? (
            <span className={styles.unsent}>· 没发出去</span>
          ) : status === "running" ? (
            <span className={styles.busy}>· 在回</span>
          ) : awaitingIn({ threads: all, threadLines: said }, key) !== undefined ? (
            <span className={styles.news}>· 等你回答</span>
          ) : (
            news[key] !== undefined && (
              <span className={styles.news}>{status === "failed" ? "· 没做完" : "· 有新回复"}</span>
            )
          )}
        </button>
      ))}
    </div>
  );
}
