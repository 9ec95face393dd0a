import { useEffect, useRef } from "react";
import type { ThreadLine } from "../../app/model/lines.ts";
import { awaitingIn } from "../../app/model/telling.ts";
import { useStore } from "../../app/store/store.ts";
import { Glyph } from "../kit/Icon.tsx";
import { whenNear } from "../message/markdown/near.ts";
import { briefOf, stateWords, type ThreadState, taskStateOf, useThreadOf } from "./rules.ts";
import styles from "./ThreadCard.module.css";
import { ThreadMark } from "./ThreadMark.tsx";

interface ThreadCardProps {
  line: ThreadLine;
  bot: string;
}

/** A background task where the chat began it; it leads to the task as long as that is listed. */
export function ThreadCard({ line, bot }: ThreadCardProps) {
  const { title, brief = "" } = line;
  const thread = useThreadOf(line, bot);
  const key = line.key ?? thread?.key;
  const [{ state, open, asks }, store] = useStore((all) => ({
    asks: key !== undefined && awaitingIn(all, key) !== undefined,
    state: taskStateOf(all, line, key),
    open: key !== undefined && all.thread === key,
  }));
  const card = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (!thread || thread.status === "running" || thread.preview !== undefined) return;
    return whenNear(card.current!, () => void store.previewThread(thread));
  }, [thread, store]);
  const preview = (state !== "running" && thread?.preview) || briefOf(brief);
  return (
    <button
      ref={card}
      type="button"
      className={styles.card}
      disabled={key === undefined}
      data-open={open || undefined}
      aria-label={key && joined(`打开任务 ${title}`, state && stateWords[state])}
      aria-expanded={key === undefined ? undefined : open}
      onClick={() => store.openThread(open ? undefined : key)}
    >
      <span className={styles.head}>
        <Glyph name="thread" size={14} />
        <span>异步任务</span>
        {state && <ThreadMark state={state} />}
      </span>
      <b>{title}</b>
      {preview && <span className={styles.preview}>{preview}</span>}
      {key !== undefined && <span className={styles.foot}>{footOf(state, open, asks)}</span>}
    </button>
  );
}

const joined = (...words: (string | undefined)[]): string => words.filter(Boolean).join("，");

function footOf(state: ThreadState | undefined, open: boolean, asks: boolean): string {
  if (open) return "已在右侧打开";
  if (asks) return "等你回答 ›";
  return state === "running" ? "在单独的线程里做，你可以接着聊别的" : "打开线程 ›";
}
