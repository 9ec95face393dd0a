import { useMemo } from "react";
import type { ThreadInfo } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";

/** The threads of a chat that are not closed; what began in a room belongs there alone. */
export function useThreads(chat: string): readonly ThreadInfo[] {
  const [threads] = useStore((state) => state.threads);
  return useMemo(
    () => Object.values(threads).filter(({ bot, room = bot, closed }) => room === chat && !closed),
    [threads, chat],
  );
}
