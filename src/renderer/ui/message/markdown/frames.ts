import { unturned } from "../../../../shared/read.ts";
import type { Block, Item } from "./blocks.ts";
import type { Align } from "./cells.ts";
import { definitionIn, notesIn, type Target } from "./targets.ts";

/** A block that may take in others. `gap`: a blank line has just gone by. */
type Holder = { blocks: Block[]; gap: boolean } & (
  | { kind: "root" | "quote" }
  | { kind: "item"; width: number }
  | { kind: "note"; width: number; label: string }
);

interface List {
  kind: "list";
  /** The last letter of its items' marks. */
  mark: string;
  start?: number;
  loose: boolean;
  items: Item[];
  gap: boolean;
}

type Frame = Holder | List;

/** A block that may take in lines. */
export type Leaf =
  | { kind: "paragraph"; text: string }
  | { kind: "heading"; level: number; text: string }
  /** Without a fence the code is indented. */
  | { kind: "code"; language: string; text: string; fence: string; indent: number }
  | { kind: "math"; text: string; end: string }
  | { kind: "table"; aligns: Align[]; rows: string[][] };

/** What is open while a text is read line by line. */
export interface State {
  /** From the root inwards; a list holds nothing but items. */
  frames: Frame[];
  /** Inside the last frame. */
  leaf?: Leaf;
  links: Map<string, Target>;
  notes: Map<string, Block[]>;
  /** The labels of footnotes as the text names them. */
  named: Set<string>;
  /** Whether a line may begin a formula. */
  formulas: boolean;
}

export const begin = (formulas: boolean): State => ({
  frames: [{ kind: "root", blocks: [], gap: false }],
  links: new Map(),
  notes: new Map(),
  named: new Set(),
  formulas,
});

/** A copy to go on with; what is finished is shared. */
export const fork = (state: State): State => ({
  ...state,
  links: new Map(state.links),
  notes: new Map(state.notes),
  named: new Set(state.named),
  leaf:
    state.leaf?.kind === "table"
      ? { ...state.leaf, rows: [...state.leaf.rows] }
      : state.leaf && { ...state.leaf },
  frames: state.frames.map((frame) =>
    frame.kind === "list" ? { ...frame, items: [...frame.items] } : { ...frame, blocks: [...frame.blocks] },
  ),
});

/** Opens a block behind the first so many frames. */
export function openFrame(state: State, inside: number, frame: Frame): void {
  leave(state, inside, frame.kind === "item");
  state.frames.push(frame);
}

export function openLeaf(state: State, inside: number, leaf: Leaf): void {
  leave(state, inside);
  state.leaf = leaf;
}

/** Puts a block there that is complete. */
export function put(state: State, inside: number, block: Block): void {
  leave(state, inside);
  add(state, block);
}

/** Closes what the next block does not belong to; after a blank line it spaces out the list that it is in. */
function leave(state: State, inside: number, item = false): void {
  const { frames } = state;
  closeFrames(state, frames[inside - 1]?.kind === "list" && !item ? inside - 1 : inside);
  const top = frames.at(-1)!;
  const list = top.kind === "item" && top.blocks.length > 0 ? frames.at(-2)! : top;
  if (list.kind === "list" && top.gap) list.loose = true;
  for (const frame of frames) frame.gap = false;
}

/** Notes a blank line; inside a quote it is none for what is around. */
export function leaveGap(frames: Frame[]): void {
  const quote = frames.findLastIndex(({ kind }) => kind === "quote");
  for (const [index, frame] of frames.entries()) frame.gap = index > quote;
}

/** The first definition counts. */
export function define<Value>(table: Map<string, Value>, label: string, value: Value): void {
  if (!table.has(label)) table.set(label, value);
}

/** Closes all but the first so many frames. */
export function closeFrames(state: State, count: number): void {
  closeLeaf(state);
  while (state.frames.length > count) {
    const frame = state.frames.pop()!;
    const around = state.frames.at(-1)!;
    if (frame.kind === "quote") add(state, { kind: "quote", blocks: frame.blocks });
    else if (frame.kind === "note") define(state.notes, frame.label, frame.blocks);
    else if (frame.kind === "item" && around.kind === "list") around.items.push(itemOf(frame.blocks));
    else if (frame.kind === "list") {
      const { start, loose, items } = frame;
      add(state, { kind: "list", ...(start !== undefined && { start }), loose, items });
    }
  }
}

function add({ frames }: State, block: Block): void {
  const top = frames.at(-1)!;
  if (top.kind !== "list") top.blocks.push(block);
}

function itemOf(blocks: Block[]): Item {
  const [first, ...others] = blocks;
  const [task, mark] = (first?.kind === "paragraph" && /^\[([ xX])\]\s+(?=\S)/.exec(first.text)) || [];
  if (!task || first?.kind !== "paragraph") return { blocks };
  return { done: mark !== " ", blocks: [{ ...first, text: first.text.slice(task.length) }, ...others] };
}

export function closeLeaf(state: State): void {
  const { leaf } = state;
  if (!leaf) return;
  state.leaf = undefined;
  switch (leaf.kind) {
    case "paragraph": {
      const text = withoutTargets(state, leaf.text).trimEnd();
      if (text) add(state, { kind: "paragraph", text });
      nameNotes(state, text);
      break;
    }
    case "heading":
      add(state, leaf);
      nameNotes(state, leaf.text);
      break;
    case "table":
      add(state, leaf);
      nameNotes(state, leaf.rows.flat().join(" "));
      break;
    case "math":
      add(state, { kind: "math", text: leaf.text.trim() });
      break;
    case "code": {
      const written = leaf.fence ? leaf.text.replace(/\n$/, "") : leaf.text.trimEnd();
      // Whoever copies a command would run another than they see.
      const text = unturned(written);
      add(state, { kind: "code", language: leaf.language, text });
    }
  }
}

function nameNotes(state: State, text: string): void {
  for (const label of notesIn(text)) state.named.add(label);
}

/** Takes the definitions of link targets off the start of a paragraph. */
export function withoutTargets(state: State, text: string): string {
  let rest = text;
  for (let found = definitionIn(rest); found; found = definitionIn(rest)) {
    define(state.links, found.label, found.target);
    rest = found.rest;
  }
  return rest;
}
