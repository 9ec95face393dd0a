import { useMemo, useState } from "react";
import { awaitingIn } from "../../app/model/telling.ts";
import type { ThreadInfo } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { useFocusBack } from "../kit/layers.ts";
import { ageText, arrange } from "./rules.ts";
import styles from "./ThreadList.module.css";
import { ThreadMark } from "./ThreadMark.tsx";
import { useThreads } from "./useThreads.ts";

interface ThreadListProps {
  chat: string;
  onClose(): void;
}

/** The reply threads and background tasks of a Bot, from the chat's header. */
export function ThreadList({ chat, onClose }: ThreadListProps) {
  const own = useThreads(chat);
  const [{ live, open, news, threads, said }, store] = useStore((state) => ({
    live: state.live,
    open: state.thread,
    news: state.threadNews,
    threads: state.threads,
    said: state.threadLines,
  }));
  const { active, earlier } = useMemo(() => arrange(own, live), [own, live]);
  const [all, setAll] = useState(false);
  useFocusBack();
  const rows = (some: readonly ThreadInfo[]) => (
    <ul>
      {some.map((thread) => (
        <li key={thread.key}>
          <button
            type="button"
            className={styles.row}
            aria-current={thread.key === open || undefined}
            onClick={() => {
              store.openThread(thread.key);
              onClose();
            }}
          >
            <span className={styles.title}>{thread.title}</span>
            <span className={styles.state}>
              <ThreadMark state={live[thread.key] ? "running" : thread.status} />
              {thread.unsent
                ? " · 没发出去"
                : awaitingIn({ threads, threadLines: said }, thread.key) !== undefined
                  ? " · 等你回答"
                  : news[thread.key] !== undefined && thread.status !== "failed" && " · 有新回复"}
              {` · ${ageText(thread.updatedAt)}`}
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
  return (
    <section className={styles.list} aria-label="后台任务">
      <h2>后台任务</h2>
      {active.length + earlier.length === 0 && <p className={styles.none}>没有正在进行的异步任务</p>}
      {rows(active)}
      {earlier.length > 0 && (
        <button type="button" className={styles.more} aria-expanded={all} onClick={() => setAll(!all)}>
          {all ? "收起更早的任务" : `更早的任务（${earlier.length}）`}
        </button>
      )}
      {all && rows(earlier)}
    </section>
  );
}
