import { useMemo } from "react";
import type { ThreadLine } from "../../app/model/lines.ts";
import type { LiveTurn } from "../../app/model/live.ts";
import type { StoreState, ThreadInfo } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { ago } from "../kit/times.ts";

const threadRules = {
  /** So many are listed as active; those that run are listed anyhow. */
  activeCap: 5,
  /** A finished thread is no longer active after this time. */
  finishedQuietMs: 2 * 3_600_000,
};

export type ThreadState = ThreadInfo["status"];

export const stateWords: Record<ThreadState, string> = {
  running: "进行中",
  done: "已完成",
  failed: "没做完",
};

/** By then a new thread is listed. */
const listedMs = 10_000;

type Live = Readonly<Record<string, LiveTurn>>;

/** Nothing for a thread that is neither listed nor at work here. */
export const stateOf = (
  { live, threads }: Pick<StoreState, "live" | "threads">,
  key = "",
): ThreadState | undefined => (live[key] ? "running" : threads[key]?.status);

/** How far a task of the chat is. One that has only just begun is yet to be listed. */
export const taskStateOf = (
  all: Pick<StoreState, "live" | "threads">,
  { at = 0 }: Pick<ThreadLine, "at">,
  key: string | undefined,
  now = Date.now(),
): ThreadState | undefined => stateOf(all, key) ?? (now - at < listedMs ? "running" : undefined);

export function arrange(
  threads: readonly ThreadInfo[],
  live: Live,
  now = Date.now(),
): { active: ThreadInfo[]; earlier: ThreadInfo[] } {
  const active: ThreadInfo[] = [];
  const earlier: ThreadInfo[] = [];
  for (const thread of threads.toSorted((one, other) => other.updatedAt - one.updatedAt)) {
    const { key, status, updatedAt } = thread;
    const fresh = now - updatedAt < threadRules.finishedQuietMs && active.length < threadRules.activeCap;
    (status === "running" || live[key] || fresh ? active : earlier).push(thread);
  }
  return { active, earlier };
}

/** When a thread last changed: how long ago, or the day. */
export function ageText(time: number, now = Date.now()): string {
  const hours = Math.round(Math.round((now - time) / 60_000) / 60);
  if (hours < 24) return ago(time, now);
  return new Date(time).toLocaleDateString("zh-CN", { month: "numeric", day: "numeric" });
}

/** The thread of a task that the chat shows; a task whose session is not known yet is found by its title. */
export function useThreadOf({ key, title }: ThreadLine, bot: string): ThreadInfo | undefined {
  const [threads] = useStore((state) => state.threads);
  return useMemo(() => {
    if (key !== undefined) return threads[key];
    return Object.values(threads).find((one) => one.bot === bot && one.title === title && !one.from);
  }, [threads, key, title, bot]);
}

/** What a Bot was told to do, without the word that says so. */
export const briefOf = (text: string): string => text.replace(/^任务[:：]\s*/, "");
