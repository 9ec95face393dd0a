import { needing, number, type Raw, shape, worded } from "../../../shared/read.ts";
import { readDraft } from "../chats/shared-drafts.ts";
import { marksIn, seenFrom } from "../chats/shared-marks.ts";
import type { Pin } from "./state.ts";

const pinFrom = ({ line, mark }: { line: string; mark: Raw }): Pin => {
  const at = number(mark.at);
  return { id: line, text: worded(mark.text), ...(at !== undefined && { at }), t: number(mark.t) ?? 0 };
};

/** What a person's devices show alike in a chat. */
export const entryFrom = shape({
  hidden: (value) => marksIn(value).map(({ line }) => line),
  pins: (value) => marksIn(value).map(pinFrom),
  draft: needing(readDraft, "t"),
  seen: seenFrom,
});

export type ChatEntry = ReturnType<typeof entryFrom>;

/** In the order of the pinned lines. */
export const inOrder = (pins: readonly Pin[]): Pin[] =>
  [...pins].sort((one, other) => (one.at ?? one.t) - (other.at ?? other.t));
