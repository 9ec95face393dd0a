/*
 * Turns lines, one at a time and in order, into changes to a shared state: a stack of open frames
 * (quotes, lists, items, notes) and at most one open leaf. Each line is first matched against the
 * frames from the outside in, then offered to an open code block or formula, then tried for new
 * blocks, and what is left is text. All these steps cut their marks off the same rest object, so
 * each sees only what the one before it left.
 */
import { endsCode, fenceOf } from "../../../app/model/code.ts";
import { alignsOf, cellsOf } from "./cells.ts";
import { dropMark, dropSpace, indentOf, type Rest } from "./columns.ts";
import {
  closeFrames,
  closeLeaf,
  type Leaf,
  leaveGap,
  openFrame,
  openLeaf,
  put,
  type State,
  withoutTargets,
} from "./frames.ts";
import { labelOf } from "./targets.ts";

const blank = /^\s*$/;
/** What a line begins with that begins more than a paragraph. */
const special = /[>#`~$\\*+\-_=|:\d[ \t]/;
/** So deep may blocks stand inside blocks. */
const deepest = 60;

/** Takes the next line of a text in. */
export function readLine(state: State, line: string): void {
  const { frames } = state;
  const rest: Rest = { text: line, column: 0 };
  // The outermost frame has no mark to match. Frames that fail to match are not closed yet,
  // because plain words may still carry on a paragraph inside them.
  let inside = 1;
  while (inside < frames.length && goesOn(state, inside, rest)) inside++;
  // A formula that ends in mid-line closes but answers false, so the words behind it are read
  // below as a new beginning.
  if (inside === frames.length && takesIn(state, rest)) return;

  if (blank.test(rest.text)) {
    closeFrames(state, inside);
    leaveGap(frames);
    return;
  }
  // One line may open several frames: "> - a" opens a quote, then a list with an item, and "a"
  // becomes text. Past the depth limit further marks are text as well.
  while (special.test(rest.text) && inside <= deepest) {
    const begun = beginBlock(state, inside, rest);
    if (!begun) break;
    if (begun === "leaf" || blank.test(rest.text)) return;
    inside = frames.length;
  }
  addText(state, inside, rest.text.trimStart());
}

/** Whether the line belongs to the frame; its marks are taken off the line. */
function goesOn({ frames, leaf }: State, index: number, rest: Rest): boolean {
  const frame = frames[index]!;
  // A list has no mark of its own. As it always matches, it stays the innermost matched frame when
  // its item fails, and beginItem can add the next item to it.
  if (frame.kind === "list") return true;
  if (!("width" in frame)) return takeQuoteMark(rest);
  // A blank line stays inside an item or note unless that is still empty, so a bare mark followed
  // by a blank line ends there.
  if (blank.test(rest.text))
    return frame.blocks.length > 0 || leaf !== undefined || index < frames.length - 1;
  if (indentOf(rest) < frame.width) return false;
  dropSpace(rest, frame.width);
  return true;
}

function takeQuoteMark(rest: Rest): boolean {
  const indent = indentOf(rest);
  // Four columns or more are left to indented code.
  if (indent > 3 || rest.text.trimStart()[0] !== ">") return false;
  dropSpace(rest, indent);
  dropMark(rest, 1);
  dropSpace(rest, 1);
  return true;
}

/** Whether the open leaf takes the line as it stands. */
function takesIn(state: State, rest: Rest): boolean {
  const { leaf } = state;
  if (leaf?.kind === "code") return takesCode(state, leaf, rest);
  if (leaf?.kind !== "math") return false;
  const end = rest.text.indexOf(leaf.end);
  leaf.text += `\n${end < 0 ? rest.text : rest.text.slice(0, end)}`;
  if (end < 0) return true;
  closeLeaf(state);
  dropMark(rest, end + leaf.end.length);
  return blank.test(rest.text);
}

function takesCode(state: State, code: Extract<Leaf, { kind: "code" }>, rest: Rest): boolean {
  const indent = indentOf(rest);
  // Without a fence, code ends at the first line that is indented less and not blank; blank lines
  // stay part of it.
  if (!code.fence && indent < code.indent && !blank.test(rest.text)) return false;
  if (code.fence && indent < 4 && endsCode(rest.text, code.fence)) {
    closeLeaf(state);
    return true;
  }
  dropSpace(rest, code.indent);
  code.text += `${rest.text}\n`;
  return true;
}

function addText(state: State, inside: number, text: string): void {
  const { leaf } = state;
  if (leaf?.kind === "table" && inside === state.frames.length) {
    leaf.rows.push(cellsOf(text));
    return;
  }
  // A formula that does not end on this line.
  const begun = state.formulas ? text.indexOf("\\[", Math.max(1, text.lastIndexOf("]"))) : -1;
  const before = begun < 0 || text.lastIndexOf("`", begun) >= 0 ? text : text.slice(0, begun);
  // Unlike a table row, this does not ask whether all frames matched: after "> a" a line "b" still
  // joins the paragraph in the quote.
  if (leaf?.kind === "paragraph") leaf.text += `\n${before}`;
  else openLeaf(state, inside, { kind: "paragraph", text: before });
  if (before !== text)
    openLeaf(state, state.frames.length, { kind: "math", text: text.slice(begun + 2), end: "\\]" });
}

/** A leaf has taken the whole line; a frame leaves what follows its mark. */
type Begun = "leaf" | "frame" | undefined;

function beginBlock(state: State, inside: number, rest: Rest): Begun {
  const { leaf, frames } = state;
  const indent = indentOf(rest);
  if (indent >= 4) {
    if (leaf?.kind === "paragraph") return undefined;
    dropSpace(rest, 4);
    openLeaf(state, inside, { kind: "code", language: "", text: `${rest.text}\n`, fence: "", indent: 4 });
    return "leaf";
  }
  // Only a paragraph whose frames all matched can be turned or interrupted, so "===" behind "> a"
  // makes no heading.
  const paragraph = inside === frames.length && leaf?.kind === "paragraph" ? leaf : undefined;
  const text = rest.text.trim();
  // The order decides between readings: "---" under a paragraph is a heading before it can be a
  // rule, and "- - -" is a rule before it can be an item.
  return (
    beginQuote(state, inside, rest) ??
    beginLeaf(state, inside, text, indent) ??
    (paragraph && turnParagraph(state, paragraph, text)) ??
    beginRule(state, inside, text) ??
    beginNote(state, inside, rest, text) ??
    beginItem(state, inside, rest, text, paragraph !== undefined)
  );
}

function beginQuote(state: State, inside: number, rest: Rest): Begun {
  if (!takeQuoteMark(rest)) return undefined;
  openFrame(state, inside, { kind: "quote", blocks: [], gap: false });
  return "frame";
}

/** Headings, code and formulas tell by their first line what they are. */
function beginLeaf(state: State, inside: number, text: string, indent: number): Begun {
  const leaf = headingIn(text) ?? fenceIn(text, indent) ?? (state.formulas ? formulaIn(text) : undefined);
  if (!leaf) return undefined;
  openLeaf(state, inside, leaf);
  return "leaf";
}

function headingIn(text: string): Leaf | undefined {
  const [, marks, title = ""] = /^(#{1,6})(?:\s+(.*))?$/.exec(text) ?? [];
  // Closing signs go only if a blank stands before them or nothing else is there: "## Title ##"
  // gives "Title", while "# C#" keeps its sign.
  return marks
    ? { kind: "heading", level: marks.length, text: title.replace(/(?:^|(?<!\s)\s+)#+$/, "") }
    : undefined;
}

function fenceIn(text: string, indent: number): Leaf | undefined {
  const fence = fenceOf(text);
  if (!fence) return undefined;
  const [language = ""] = text.slice(fence.length).trimStart().split(/\s/, 1);
  return { kind: "code", language, text: "", fence, indent };
}

function formulaIn(text: string): Leaf | undefined {
  // With a dollar or a closing bracket further on in the line nothing opens here, so "$$x$$" stays
  // text for the inline marks.
  const [, start, formula = ""] = /^(\$\$+|\\\[)([^$\]]*)$/.exec(text) ?? [];
  return start ? { kind: "math", text: formula, end: start === "\\[" ? "\\]" : start } : undefined;
}

const divider = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/;

/** What stands there as a paragraph is the head of a table or a heading, if this line says so. */
function turnParagraph(state: State, paragraph: Extract<Leaf, { kind: "paragraph" }>, text: string): Begun {
  const inside = state.frames.length;
  if (/[|:]/.test(text) && divider.test(text)) {
    const aligns = alignsOf(text);
    const at = paragraph.text.lastIndexOf("\n") + 1;
    const head = cellsOf(paragraph.text.slice(at));
    if (head.length !== aligns.length) return undefined;
    // Only the last line is the head: of "Intro" and "a | b" the first stays behind as a
    // paragraph.
    paragraph.text = paragraph.text.slice(0, Math.max(0, at - 1));
    openLeaf(state, inside, { kind: "table", aligns, rows: [head] });
    return "leaf";
  }
  if (!/^(?:=+|-+)$/.test(text)) return undefined;
  const title = withoutTargets(state, paragraph.text).trimEnd();
  state.leaf = { kind: "heading", level: text[0] === "=" ? 1 : 2, text: title };
  closeLeaf(state);
  return "leaf";
}

function beginRule(state: State, inside: number, text: string): Begun {
  if (!/^([-*_])(?:\s*\1){2,}$/.test(text)) return undefined;
  put(state, inside, { kind: "rule" });
  return "leaf";
}

function beginNote(state: State, inside: number, rest: Rest, text: string): Begun {
  const [mark, label] = /^\[\^([^\]\s]+)\]:\s*/.exec(text) ?? [];
  if (!mark) return undefined;
  openFrame(state, inside, { kind: "note", width: 4, label: labelOf(label!), blocks: [], gap: false });
  rest.text = text.slice(mark.length);
  return "frame";
}

/** In the middle of a paragraph only a list that begins with 1 begins, and none with an empty item. */
function beginItem(state: State, inside: number, rest: Rest, text: string, interrupts: boolean): Begun {
  const [mark] = /^(?:[-+*]|\d{1,9}[.)])(?=[ \t]|$)/.exec(text) ?? [];
  // This keeps a sentence whose wrapped line starts with "2024." in one piece; "10." is refused
  // too, as a digit follows its 1.
  if (!mark || (interrupts && (mark.length === text.length || /^(?!1\D)\d/.test(mark)))) return undefined;
  const list = state.frames[inside - 1]!;
  const type = mark.at(-1)!;
  let around = inside;
  if (list.kind !== "list" || list.mark !== type) {
    const start = mark.length > 1 ? { start: Number.parseInt(mark, 10) } : {};
    openFrame(state, inside, { kind: "list", mark: type, ...start, loose: false, items: [], gap: false });
    around = state.frames.length;
  }
  const indent = indentOf(rest);
  dropSpace(rest, indent);
  dropMark(rest, mark.length);
  const space = indentOf(rest);
  // More than four columns mean that the item starts with indented code, so only one belongs to
  // the mark. For "10. a" the width is 0 + 3 + 1 = 4, which later lines must reach to stay in the
  // item.
  const gap = space > 4 || blank.test(rest.text) ? 1 : space;
  dropSpace(rest, gap);
  openFrame(state, around, { kind: "item", width: indent + mark.length + gap, blocks: [], gap: false });
  return "frame";
}
