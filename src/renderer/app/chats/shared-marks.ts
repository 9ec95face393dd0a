import { flag, given, needing, number, record, shape } from "../../../shared/read.ts";

/** Read up to the line of that time; `unread` when the person said so. */
export interface SeenMark {
  at: number;
  unread?: true;
}

const readSeen = shape({ at: number, t: number, unread: given(flag) });

/** Such a mark as the gateway tells it, with the time at which it was made. */
export const seenFrom = needing(readSeen, "at", "t");
export type ToldSeen = NonNullable<ReturnType<typeof seenFrom>>;

/** Of what the gateway keeps for all of a person's devices: the marks that are on, by line. */
export const marksIn = (value: unknown) =>
  Object.entries(record(value)).flatMap(([line, raw]) => {
    const mark = record(raw);
    return mark.on === true ? [{ line, mark }] : [];
  });
