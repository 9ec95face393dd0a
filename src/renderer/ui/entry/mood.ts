import { useEffect, useReducer } from "react";
import { stillOpen } from "../../app/model/approvals.ts";
import { moodOf, settledMs } from "../../app/model/label.ts";
import type { Mood } from "../../app/model/mood.ts";
import { useChat } from "../../app/store/use-chat.ts";

/** What the Bot's figure shows it doing; the end of a run shows for its time. */
export function useMood(id: string): Mood {
  const { mood, settledAt } = useChat(id, (state) => {
    const now = Date.now();
    return {
      mood: moodOf({ ...state, approvals: stillOpen(state.approvals, now) }, id, now),
      settledAt: state.settled[id]?.at,
    };
  });
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const rest = settledAt === undefined ? 0 : settledAt + settledMs - Date.now();
    if (rest <= 0) return undefined;
    const timer = setTimeout(redraw, rest);
    return () => clearTimeout(timer);
  }, [settledAt]);
  return mood;
}
