/** What a Bot's figure shows it doing. */
export type Mood =
  | "idle"
  | "thinking"
  | "searching"
  | "reading"
  | "writing"
  | "working"
  | "typing"
  | "waiting"
  | "listening"
  | "done"
  | "failed";

/** A short answer of a Bot's figure to something that the person did. */
export type Cue = "glance" | "cheer" | "oops";

/** The moods of a Bot at work. */
export const active: ReadonlySet<Mood | Cue> = new Set<Mood>([
  "thinking",
  "searching",
  "reading",
  "writing",
  "working",
  "typing",
]);
