import { isRecord, needing, number, type Raw, record, shape, worded } from "../../../shared/read.ts";
import { quoteFrom } from "../chats/drafts.ts";
import { marksIn, type SeenMark, seenFrom } from "../chats/shared-marks.ts";
import type { Pin, Quote } from "./state.ts";

/** One change of what a person's devices show alike in a chat. */
export type ChatChange =
  | { hide: string; on: boolean }
  | { pin: string; on: boolean; text: string; at?: number }
  | { draft: { text: string; reply?: Quote } }
  | { seen: SeenMark };

/** A change from outside. */
export function changeFrom(raw: unknown): ChatChange | undefined {
  const { hide, pin, on, text, at, draft, seen } = record(raw);
  const time = number(at);
  if (typeof hide === "string") return { hide, on: on === true };
  if (typeof pin === "string")
    return { pin, on: on === true, text: worded(text), ...(time !== undefined && { at: time }) };
  if (isRecord(draft)) {
    const reply = quoteFrom(draft.reply);
    return { draft: { text: worded(draft.text), ...(reply && { reply }) } };
  }
  const read = number(record(seen).at);
  if (read === undefined) return undefined;
  return { seen: { at: read, ...(record(seen).unread === true && { unread: true }) } };
}

const pinFrom = ({ line, mark }: { line: string; mark: Raw }): Pin => {
  const at = number(mark.at);
  return { id: line, text: worded(mark.text), ...(at !== undefined && { at }), t: number(mark.t) ?? 0 };
};

const readDraft = shape({ text: worded, reply: quoteFrom, t: number, device: worded });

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
