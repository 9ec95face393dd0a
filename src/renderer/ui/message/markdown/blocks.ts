import { type Align, alignsOf, cellsOf } from "./cells.ts";
import { definitionIn, labelOf, type Target } from "./targets.ts";
import { completed, held } from "./unfinished.ts";

/** A part of a Markdown text; the texts inside still hold their inline marks. */
export type Block =
  | { kind: "paragraph"; text: string }
  | { kind: "heading"; level: number; text: string }
  | { kind: "code"; language: string; text: string }
  | { kind: "math"; text: string }
  | { kind: "rule" }
  | { kind: "quote"; blocks: Block[] }
  | { kind: "list"; start?: number; loose: boolean; items: Item[] }
  | { kind: "table"; aligns: Align[]; rows: string[][] };

export interface Item {
  /** Given for a task. */
  done?: boolean;
  blocks: Block[];
}

/** What the texts of a document may refer to, by `labelOf`. */
export interface References {
  links: ReadonlyMap<string, Target>;
  /** The footnotes, in the order in which the text names them. */
  notes: readonly string[];
}

export interface Reading {
  blocks: Block[];
  references: References;
  /** What the footnotes say. */
  notes: Block[][];
}

/** A block that may take in others. `gap`: a blank line has just gone by. */
type Frame = { blocks: Block[]; gap: boolean } & (
  | { kind: "root" | "quote" }
  | { kind: "list"; mark: string; start?: number; loose: boolean; items: Item[] }
  | { kind: "item"; width: number }
  | { kind: "note"; width: number; label: string }
);

/** A block that may take in lines. */
type Leaf =
  | { kind: "paragraph"; text: string }
  | { kind: "heading"; level: number; text: string }
  | { kind: "code"; language: string; text: string; fence: string; indent: number }
  | { kind: "math"; text: string; end: string }
  | { kind: "table"; aligns: Align[]; rows: string[][] };

interface State {
  /** What is open, from the root inwards. */
  frames: Frame[];
  /** Inside the last frame. */
  leaf?: Leaf;
  links: ReadonlyMap<string, Target>;
  notes: ReadonlyMap<string, Block[]>;
  /** The labels of footnotes as the text names them. */
  named: readonly string[];
}

/** What is left of a line, and the column at which it stands. */
interface Rest {
  text: string;
  column: number;
}

const unreferred: References = { links: new Map(), notes: [] };

const begin = (): State => ({
  frames: [{ kind: "root", blocks: [], gap: false }],
  links: unreferred.links,
  notes: new Map(),
  named: [],
});

/** A copy to go on with; what is finished is shared. */
const fork = (state: State): State => ({
  ...state,
  leaf: state.leaf && { ...state.leaf },
  frames: state.frames.map((frame) => ({
    ...frame,
    blocks: [...frame.blocks],
    ...(frame.kind === "list" && { items: [...frame.items] }),
  })),
});

/**
 * Reads a text that may grow: each line once, when it is complete, and only the last one again. What nothing was
 * added to keeps its identity. A `live` text is expected to go on.
 */
export function createReader(): (text: string, live?: boolean) => Reading {
  let state = begin();
  let complete = "";
  let last: { text: string; live: boolean; reading: Reading } | undefined;

  return (text, live = false) => {
    if (last?.text === text && last.live === live) return last.reading;
    if (!text.startsWith(complete)) {
      state = begin();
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
    if (line && !(live && held.test(line))) readLine(whole, line);
    if (live && whole.leaf && "level" in whole.leaf) whole.leaf.text = completed(whole.leaf.text);
    if (live && whole.leaf?.kind === "paragraph") whole.leaf.text = completed(whole.leaf.text);
    closeFrames(whole, 1);
    last = { text, live, reading: readingOf(whole, last?.reading.references ?? unreferred) };
    return last.reading;
  };
}

function readingOf({ frames, links, notes, named }: State, before: References): Reading {
  const { blocks } = frames[0]!;
  if (links.size === 0 && notes.size === 0) return { blocks, references: unreferred, notes: [] };
  const used = [...new Set(named)].filter((label) => notes.has(label));
  const same = links === before.links && used.join("\n") === before.notes.join("\n");
  return {
    blocks,
    references: same ? before : { links, notes: used },
    notes: used.map((label) => notes.get(label)!),
  };
}

const blank = /^\s*$/;

function readLine(state: State, line: string): void {
  const { frames } = state;
  const rest: Rest = { text: line, column: 0 };
  let inside = 1;
  while (inside < frames.length && goesOn(state, inside, rest)) inside++;
  if (inside === frames.length && takesIn(state, rest)) return;

  if (blank.test(rest.text)) {
    closeFrames(state, inside);
    leaveGap(frames);
    return;
  }
  for (let next = startBlock(state, inside, rest); next !== "text"; next = startBlock(state, inside, rest)) {
    if (next === "leaf" || blank.test(rest.text)) return;
    inside = frames.length;
  }
  const { leaf } = state;
  if (leaf?.kind === "paragraph") leaf.text += `\n${rest.text.trimStart()}`;
  else if (leaf?.kind === "table" && inside === frames.length) leaf.rows = [...leaf.rows, cellsOf(rest.text)];
  else openLeaf(state, inside, { kind: "paragraph", text: rest.text.trimStart() });
}

/** Whether the line belongs to the frame; its marks are taken off the line. */
function goesOn({ frames, leaf }: State, index: number, rest: Rest): boolean {
  const frame = frames[index]!;
  if (frame.kind === "list") return true;
  if (!("width" in frame)) return takeQuoteMark(rest);
  if (blank.test(rest.text))
    return frame.blocks.length > 0 || leaf !== undefined || index < frames.length - 1;
  if (indentOf(rest) < frame.width) return false;
  drop(rest, frame.width);
  return true;
}

function takeQuoteMark(rest: Rest): boolean {
  const indent = indentOf(rest);
  if (indent > 3 || rest.text.trimStart()[0] !== ">") return false;
  drop(rest, indent);
  rest.text = rest.text.slice(1);
  rest.column++;
  drop(rest, 1);
  return true;
}

/** Whether the open leaf has taken the line as it stands. */
function takesIn(state: State, rest: Rest): boolean {
  const { leaf } = state;
  if (leaf?.kind === "math") {
    const end = rest.text.indexOf(leaf.end);
    leaf.text += `\n${end < 0 ? rest.text : rest.text.slice(0, end)}`;
    if (end < 0) return true;
    closeLeaf(state);
    rest.text = rest.text.slice(end + leaf.end.length);
    return blank.test(rest.text);
  }
  if (leaf?.kind !== "code") return false;
  if (leaf.fence === "") {
    if (indentOf(rest) < 4 && !blank.test(rest.text)) return false;
    drop(rest, 4);
  } else {
    const end = /^(`{3,}|~{3,})\s*$/.exec(rest.text.trimStart())?.[1];
    if (end?.startsWith(leaf.fence) && indentOf(rest) < 4) {
      closeLeaf(state);
      return true;
    }
    drop(rest, leaf.indent);
  }
  leaf.text += `${rest.text}\n`;
  return true;
}

/** So deep may blocks stand inside blocks. */
const deepest = 60;

const quick = /[>#`~$\\*+\-_=|:\d[ \t]/;
const divider = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?\s*$/;

/** Opens the block that begins here: a leaf takes the whole line, a frame what follows its mark. */
function startBlock(state: State, inside: number, rest: Rest): "leaf" | "frame" | "text" {
  const { frames, leaf } = state;
  if (!quick.test(rest.text[0]!) || inside > deepest) return "text";
  const paragraph = inside === frames.length && leaf?.kind === "paragraph" ? leaf : undefined;
  const indent = indentOf(rest);
  if (indent >= 4) {
    if (leaf?.kind === "paragraph") return "text";
    drop(rest, 4);
    openLeaf(state, inside, { kind: "code", language: "", text: `${rest.text}\n`, fence: "", indent: 4 });
    return "leaf";
  }
  const text = rest.text.trim();

  if (text[0] === ">") {
    openFrame(state, inside, { kind: "quote", blocks: [], gap: false });
    takeQuoteMark(rest);
    return "frame";
  }

  const [, marks, title = ""] = /^(#{1,6})(?:\s+(.*))?$/.exec(text) ?? [];
  if (marks) {
    openLeaf(state, inside, {
      kind: "heading",
      level: marks.length,
      text: title.replace(/(?:^|\s+)#+$/, ""),
    });
    return "leaf";
  }

  const [, fence, info = ""] = /^(`{3,}(?!.*`)|~{3,})\s*(\S*)/.exec(text) ?? [];
  if (fence) {
    openLeaf(state, inside, { kind: "code", language: info, text: "", fence, indent });
    return "leaf";
  }

  const [, end, formula = ""] = /^(\$\$+|\\\[)([^$\]]*)$/.exec(text) ?? [];
  if (end) {
    openLeaf(state, inside, { kind: "math", text: formula, end: end === "\\[" ? "\\]" : end });
    return "leaf";
  }

  if (paragraph && divider.test(text) && /[|:]/.test(text)) {
    const aligns = alignsOf(text);
    const at = paragraph.text.lastIndexOf("\n") + 1;
    const head = cellsOf(paragraph.text.slice(at));
    if (head.length === aligns.length) {
      paragraph.text = paragraph.text.slice(0, Math.max(0, at - 1));
      openLeaf(state, inside, { kind: "table", aligns, rows: [head] });
      return "leaf";
    }
  }

  if (paragraph && /^(?:=+|-+)$/.test(text)) {
    const title = withoutTargets(state, paragraph.text).trimEnd();
    state.leaf = { kind: "heading", level: text[0] === "=" ? 1 : 2, text: title };
    closeLeaf(state);
    return "leaf";
  }

  if (/^([-*_])(?:\s*\1){2,}$/.test(text)) {
    leaveList(state, inside);
    enter(frames);
    put(state, { kind: "rule" });
    return "leaf";
  }

  const [, label, said] = /^\[\^([^\]\s]+)\]:(.*)/.exec(text) ?? [];
  if (label) {
    openFrame(state, inside, { kind: "note", width: 4, label: labelOf(label), blocks: [], gap: false });
    rest.text = said!.trimStart();
    return "frame";
  }

  const [mark] = /^(?:[-+*]|\d{1,9}[.)])(?=[ \t]|$)/.exec(text) ?? [];
  if (!mark || (paragraph && (mark.length === text.length || /^(?!1\D)\d/.test(mark)))) return "text";
  openItem(state, inside, mark, indent, rest);
  return "frame";
}

function openItem(state: State, inside: number, mark: string, indent: number, rest: Rest): void {
  const { frames } = state;
  closeFrames(state, inside);
  const list = frames.at(-1)!;
  const type = mark.at(-1)!;
  if (list.kind !== "list" || list.mark !== type) {
    const start = mark.length > 1 ? { start: Number.parseInt(mark, 10) } : {};
    openFrame(state, inside, {
      kind: "list",
      mark: type,
      ...start,
      loose: false,
      items: [],
      blocks: [],
      gap: false,
    });
  }
  drop(rest, indent);
  rest.text = rest.text.slice(mark.length);
  rest.column += mark.length;
  const space = indentOf(rest);
  const gap = space > 4 || blank.test(rest.text) ? 1 : space;
  drop(rest, gap);
  enter(frames);
  frames.push({ kind: "item", width: indent + mark.length + gap, blocks: [], gap: false });
}

// Frames and leaves.

function openFrame(state: State, inside: number, frame: Frame): void {
  leaveList(state, inside);
  enter(state.frames);
  state.frames.push(frame);
}

function openLeaf(state: State, inside: number, leaf: Leaf): void {
  leaveList(state, inside);
  enter(state.frames);
  state.leaf = leaf;
}

/** Closes what the line is no longer inside of; a list holds nothing but items. */
function leaveList(state: State, inside: number): void {
  closeFrames(state, state.frames[inside - 1]?.kind === "list" ? inside - 1 : inside);
}

/** A block that follows a blank line spaces out its list. */
function enter(frames: Frame[]): void {
  const top = frames.at(-1)!;
  const list = top.kind === "item" ? frames.at(-2)! : top;
  if (list.kind === "list" && top.gap && (top.kind === "list" || top.blocks.length > 0)) list.loose = true;
  for (const frame of frames) frame.gap = false;
}

/** A blank line inside a quote is none for the list around it. */
function leaveGap(frames: Frame[]): void {
  const quote = frames.findLastIndex(({ kind }) => kind === "quote");
  for (const [index, frame] of frames.entries()) frame.gap = index > quote;
}

function closeFrames(state: State, count: number): void {
  closeLeaf(state);
  const { frames } = state;
  while (frames.length > count) {
    const frame = frames.pop()!;
    const around = frames.at(-1)!;
    if (frame.kind === "item") (around as Extract<Frame, { kind: "list" }>).items.push(itemOf(frame.blocks));
    else if (frame.kind === "note") state.notes = new Map([[frame.label, frame.blocks], ...state.notes]);
    else if (frame.kind === "quote") around.blocks.push({ kind: "quote", blocks: frame.blocks });
    else if (frame.kind === "list") {
      const { start, loose, items } = frame;
      around.blocks.push({ kind: "list", loose, items, ...(start !== undefined && { start }) });
    }
  }
}

function itemOf(blocks: Block[]): Item {
  const [first, ...others] = blocks;
  const [task, mark] = (first?.kind === "paragraph" && /^\[([ xX])\]\s+(?=\S)/.exec(first.text)) || [];
  if (!task || first?.kind !== "paragraph") return { blocks };
  return { done: mark !== " ", blocks: [{ ...first, text: first.text.slice(task.length) }, ...others] };
}

const put = ({ frames }: State, block: Block): number => frames.at(-1)!.blocks.push(block);

function closeLeaf(state: State): void {
  const { leaf } = state;
  if (!leaf) return;
  state.leaf = undefined;
  if (leaf.kind === "paragraph") {
    const text = withoutTargets(state, leaf.text).trimEnd();
    if (text) put(state, { kind: "paragraph", text });
    nameNotes(state, text);
  } else if (leaf.kind === "heading") {
    put(state, leaf);
    nameNotes(state, leaf.text);
  } else if (leaf.kind === "table") {
    put(state, leaf);
    for (const row of leaf.rows) for (const cell of row) nameNotes(state, cell);
  } else if (leaf.kind === "math") {
    put(state, { kind: "math", text: leaf.text.trim() });
  } else {
    const text = leaf.fence ? leaf.text.replace(/\n$/, "") : leaf.text.trimEnd();
    put(state, { kind: "code", language: leaf.language, text });
  }
}

function nameNotes(state: State, text: string): void {
  if (!text.includes("[^")) return;
  state.named = [
    ...state.named,
    ...Array.from(text.matchAll(/\[\^([^\]\s]+)\]/g), ([, label]) => labelOf(label!)),
  ];
}

/** Takes the definitions of link targets off the start of a paragraph. */
function withoutTargets(state: State, text: string): string {
  const found = text[0] === "[" ? definitionIn(text) : undefined;
  if (!found) return text;
  state.links = new Map([[found.label, found.target], ...state.links]);
  return withoutTargets(state, found.rest);
}

// Columns: a tab leads to the next multiple of four.

function indentOf({ text, column }: Rest): number {
  let width = 0;
  for (let at = 0; ; at++) {
    if (text[at] === " ") width++;
    else if (text[at] === "\t") width += 4 - ((column + width) % 4);
    else return width;
  }
}

/** Takes at most so many columns of white space off the line. */
function drop(rest: Rest, columns: number): void {
  let width = 0;
  let at = 0;
  for (; width < columns; at++) {
    if (rest.text[at] === " ") width++;
    else if (rest.text[at] === "\t") width += 4 - ((rest.column + width) % 4);
    else break;
  }
  rest.text = " ".repeat(Math.max(0, width - columns)) + rest.text.slice(at);
  rest.column += Math.min(width, columns);
}
