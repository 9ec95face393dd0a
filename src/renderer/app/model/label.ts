import type { Approval } from "../../../shared/records.ts";
import { type FaceContext, face, type LiveTurn } from "./live.ts";
import type { Mood } from "./mood.ts";

/** What a Bot is doing, for places that show one plain line. */
export const liveLabel = (turn: LiveTurn, context: FaceContext): string => face(turn, context).text;

const liveMood = (turn: LiveTurn, now: number): Mood => face(turn, { now }).mood;

/** What of a page's state the moods come from; see the store for the keys. */
export interface MoodState {
  approvals: readonly Approval[];
  live: Readonly<Record<string, LiveTurn>>;
  settled: Readonly<Record<string, { at: number; ok: boolean }>>;
  drafts: Readonly<Record<string, string>>;
  selection?: string;
}

/** How long a run's end shows. */
export const settledMs = 8000;

export function moodOf(state: MoodState, id: string, now: number): Mood {
  if (state.approvals.some(({ sessionKey }) => sessionKey?.startsWith(`agent:${id}:`))) return "waiting";
  const turn = state.live[`agent:${id}:main`];
  if (turn) return liveMood(turn, now);
  if (Object.values(state.live).some(({ workers }) => workers?.includes(id))) return "working";
  const end = state.settled[id];
  if (end && now - end.at < settledMs) return end.ok ? "done" : "failed";
  return id === state.selection && state.drafts[id]?.trim() ? "listening" : "idle";
}
