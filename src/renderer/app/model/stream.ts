import { foldedBesideCode, hasBlock, readBesideCode, withoutMarks, writtenBy } from "./text.ts";

/** A Bot's message as it grows, and what a person reads of it. */
export interface Streamed {
  raw: string;
  text: string;
  /** The message goes on from the one before. */
  continued: boolean;
  /** How much of `raw` can't read differently any more, and how it reads. */
  settled: Settled;
}

interface Settled {
  length: number;
  text: string;
  /** What the code began with in which it ends. */
  fence?: string;
}

const nothing: Settled = { length: 0, text: "" };

/** What is left to grow before another part settles. */
const portion = 500;

/**
 * Reads a message that is still being written as `writtenBy` reads it when it is whole, but works only on what came
 * since `before`.
 */
export function grow(raw: string, before?: Streamed): Streamed {
  const continued = before !== undefined && goesOn(raw, before);
  const settled = continued ? before.settled : nothing;
  const rest = withoutStub(raw.slice(settled.length));
  if (hasBlock(rest)) return { raw, text: writtenBy(withoutStub(raw)), continued, settled };
  const words = withoutMarks(rest).trimEnd();
  return {
    raw,
    text: words === "" ? settled.text.trimEnd() : joined(settled, foldedBesideCode(words, settled.fence)),
    continued,
    settled: rest.length > 2 * portion ? settle(settled, rest) : settled,
  };
}

/** What is not settled tells, for another message begins short. */
const goesOn = (raw: string, { raw: before, settled: { length } }: Streamed): boolean =>
  raw.slice(length, before.length) === before.slice(length);

/** Whole lines read the same whatever follows, unless a reaction begins there and ends further on. */
function settle(settled: Settled, rest: string): Settled {
  const lines = rest.slice(0, rest.lastIndexOf("\n", rest.length - portion) + 1);
  if (lines.lastIndexOf("[[react:") > lines.lastIndexOf("]")) return settled;
  const { text, fence } = readBesideCode(withoutMarks(lines), settled.fence);
  return { length: settled.length + lines.length, text: joined(settled, text), fence };
}

function joined({ text: start, fence }: Settled, next: string): string {
  if (fence) return start + next;
  if (start === "") return next.trimStart();
  const breaks = /\n*$/.exec(start.slice(-2))![0].length + /^\n*/.exec(next)![0].length;
  return start + next.slice(Math.max(0, breaks - 2));
}

const stub = /(?:\[(?:\[(?:[a-z]*|(?:react|time):[^\]\n]*)\]?)?|```h[a-z-]*)$/;

/** A mark that is not written to its end would flash up and go. */
function withoutStub(text: string): string {
  const found = stub.exec(text.slice(-60));
  return found ? text.slice(0, text.length - found[0].length) : text;
}
