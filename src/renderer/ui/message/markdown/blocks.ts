import type { Align } from "./cells.ts";
import { begin, closeFrames, fork, type State } from "./frames.ts";
import { readLine } from "./lines.ts";
import { completedEnd } from "./stretches.ts";
import type { Target } from "./targets.ts";
import { isHeld } from "./unfinished.ts";

/** A part of a Markdown text; the texts inside still hold their inline marks. */
export type Block =
  | { kind: "paragraph"; text: string }
  | { kind: "heading"; level: number; text: string }
  | { kind: "code"; language: string; text: string }
  | { kind: "math"; text: string }
  | { kind: "rule" }
  | { kind: "quote"; blocks: Block[] }
  | { kind: "list"; start?: number; loose: boolean; items: Item[] }
  | { kind: "table"; aligns: readonly Align[]; rows: readonly string[][] };

export interface Item {
  /** Given for a task. */
  done?: boolean;
  blocks: Block[];
}

/** What the texts of a document may refer to, by `labelOf`. */
export interface References {
  links: ReadonlyMap<string, Target>;
  /** The footnotes' numbers, in the order in which the text names them. */
  notes: ReadonlyMap<string, number>;
}

/** What is drawn beside the blocks of a text. */
interface Referred {
  references: References;
  /** What the footnotes say. */
  notes: Block[][];
}

/** What a text defines and names. */
export type Named = Readonly<Pick<State, "links" | "notes" | "named">>;

interface ReadText extends Referred {
  blocks: Block[];
  /** For texts that belong together. */
  own: Named;
}

export const noReferences: References = { links: new Map(), notes: new Map() };

/**
 * Reads a text that may grow: each line once, when it is complete, and only the last one again. What nothing was
 * added to keeps its identity. A `live` text is expected to go on.
 */
export function createReader(formulas = true): (text: string, live?: boolean) => ReadText {
  let state = begin(formulas);
  let complete = "";
  let last: { text: string; live: boolean; reading: ReadText } | undefined;

  function read(text: string, live: boolean): ReadText {
    if (!text.startsWith(complete)) {
      state = begin(formulas);
      complete = "";
    }
    let at = complete.length;
    for (let end = text.indexOf("\n", at); end >= 0; end = text.indexOf("\n", at)) {
      readLine(state, text.slice(at, end));
      at = end + 1;
    }
    complete = text.slice(0, at);

    const whole = fork(state);
    const line = text.slice(at);
    if (line && !(live && isHeld(line))) readLine(whole, line);
    if (live) settle(whole);
    // A formula that never ends was none.
    else if (whole.leaf?.kind === "math") return createReader(false)(text);
    closeFrames(whole, 1);
    return readingOf(whole, live, last?.reading.references);
  }

  return (text, live = false) => {
    if (last?.text !== text || last.live !== live) last = { text, live, reading: read(text, live) };
    return last.reading;
  };
}

/** Shows what is being written as it will look; half a formula would look like none. */
function settle(state: State): void {
  const { leaf } = state;
  if (leaf?.kind === "math") state.leaf = undefined;
  else if (leaf?.kind === "paragraph" || leaf?.kind === "heading") leaf.text = completedEnd(leaf.text);
}

function readingOf({ frames, links, notes, named }: State, live: boolean, before?: References): ReadText {
  const [root] = frames;
  const own = { links, notes, named };
  return { blocks: root?.kind === "root" ? root.blocks : [], own, ...referred(own, live, before) };
}

const alike = <Value>(one: ReadonlyMap<string, Value>, other: ReadonlyMap<string, Value>): boolean =>
  one.size === other.size && [...one].every(([label, value]) => other.get(label) === value);

/**
 * In a `live` text the notes that it names may be still to come. Those that nothing names come last. The same
 * references as `before` stay the same record.
 */
export function referred({ links, notes, named }: Named, live: boolean, before = noReferences): Referred {
  const labels = new Set([...named, ...notes.keys()]);
  const used = [...labels].filter((label) => live || notes.has(label));
  if (links.size === 0 && used.length === 0) return { references: noReferences, notes: [] };
  const numbers = new Map(used.map((label, index) => [label, index + 1]));
  const same = alike(links, before.links) && alike(numbers, before.notes);
  return {
    references: same ? before : { links, notes: numbers },
    notes: used.map((label) => notes.get(label) ?? []),
  };
}
