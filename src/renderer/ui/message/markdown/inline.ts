import { unturned } from "../../../../shared/read.ts";
import { type Address, mailAddressAt, webAddressAt } from "./addresses.ts";
import type { References } from "./blocks.ts";
import { entityAt } from "./escapes.ts";
import { isLetter, isPunctuation, isSpace, isWide, letterAt, letterBefore } from "./letters.ts";
import { isPersonal } from "./personal.ts";
import { runLength, type Seek, seekRun, seekText } from "./sign-runs.ts";
import { labelOf, type Target, targetAt } from "./targets.ts";

/** A piece of running text. */
export type Inline =
  | string
  | { kind: "strong" | "em" | "del"; children: Inline[] }
  | { kind: "code"; text: string }
  | { kind: "math"; text: string; display: boolean }
  | { kind: "link"; href: string; title?: string; children: Inline[] }
  | { kind: "image"; src: string; title?: string; alt: string }
  | { kind: "note"; number: number }
  | { kind: "break" };

/** Emphasis marks that wait for their partners. */
interface Run {
  kind: "run";
  mark: string;
  /** As written, and what is left of them. */
  length: number;
  count: number;
  opens: boolean;
  closes: boolean;
}

/** Where a link or a picture may have begun. */
interface Bracket {
  kind: "bracket";
  image: boolean;
  /** Where the text inside begins. */
  from: number;
}

type Piece = Inline | Run | Bracket;

/** What the text is read with. */
interface Reader {
  references: References;
  closingRun: Seek;
  closing: Seek;
}

/** A piece, where the text goes on behind it, and where it began if that was before its mark. */
interface Found {
  piece: Piece;
  to: number;
  from?: number;
}

const marks = /[\\`*_~[\]!&<$@]| {2}\n|https?:\/\/|www\./i;

export const isPlain = (text: string): boolean => !marks.test(text);

/** Reads the inline marks of a text; a text without any is one piece. */
export function readInline(written: string, references: References): Inline[] {
  const text = unturned(written);
  if (isPlain(text)) return [text];
  const next = new RegExp(marks, "gi");
  const reader = { references, closingRun: seekRun(text), closing: seekText(text) };
  const pieces: Piece[] = [];
  const brackets: Bracket[] = [];
  /** So many of the brackets have a link inside: no link holds another. */
  let spent = 0;
  let done = 0;
  for (let match = next.exec(text); match; match = next.exec(text)) {
    const at = match.index;
    const bracket = match[0] === "]" ? brackets.pop() : undefined;
    const linked = brackets.length < spent;
    spent = Math.min(spent, brackets.length);
    const link = bracket && (bracket.image || !linked) && targetBehind(text, at, bracket, references);
    const found = link ? { piece: "", to: link.to } : pieceAt(text, at, done, reader);
    if (!found) continue;
    if ((found.from ?? at) > done) pieces.push(text.slice(done, found.from ?? at));
    if (link) {
      const [, ...inside] = pieces.splice(pieces.lastIndexOf(bracket));
      pieces.push(linkOf(bracket, link.target, joined(inside)));
      if (!bracket.image) spent = brackets.length;
    } else {
      pieces.push(found.piece);
      if (isBracket(found.piece)) brackets.push(found.piece);
    }
    done = found.to;
    next.lastIndex = done;
  }
  if (done < text.length) pieces.push(text.slice(done));
  return joined(pieces);
}

const isBracket = (piece: Piece): piece is Bracket => typeof piece === "object" && piece.kind === "bracket";
const isRun = (piece: Piece | undefined): piece is Run => typeof piece === "object" && piece.kind === "run";

function pieceAt(text: string, at: number, done: number, reader: Reader): Found | undefined {
  switch (text[at]) {
    case "\\":
      return escapeAt(text, at, reader);
    case "`":
      return codeAt(text, at, reader);
    case "$":
      return formulaAt(text, at, reader);
    case "*":
    case "_":
    case "~":
      return runAt(text, at);
    case " ":
      return { piece: { kind: "break" }, from: done + text.slice(done, at).trimEnd().length, to: at + 3 };
    case "!":
      if (text[at + 1] !== "[") return undefined;
      return { piece: { kind: "bracket", image: true, from: at + 2 }, to: at + 2 };
    case "[": {
      const label = matchAt(noteMark, text, at)?.[1];
      const number = label && reader.references.notes.get(labelOf(label));
      if (number) return { piece: { kind: "note", number }, to: at + label!.length + 3 };
      return { piece: { kind: "bracket", image: false, from: at + 1 }, to: at + 1 };
    }
    case "&": {
      const entity = entityAt(text, at);
      return entity && { piece: entity.text, to: entity.to };
    }
    case "<":
      return angledAt(text, at);
    case "@":
      return addressed(text, mailAddressAt(text, at, done));
    case "]":
      return undefined;
    default:
      return addressed(text, webAddressAt(text, at));
  }
}

const noteMark = /\[\^([^[\]\s]+)\]/y;

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

const addressed = (text: string, address: Address | undefined): Found | undefined =>
  address && {
    piece: { kind: "link", href: address.href, children: [text.slice(address.from, address.to)] },
    from: address.from,
    to: address.to,
  };

const longestFormula = 5000;

/** The formula between two places; one with lines of its own ends the line that it stands on. */
function formula(text: string, from: number, end: number, mark: number, display: boolean): Found {
  const behind = end + mark;
  const to = display && text[behind] === "\n" ? behind + 1 : behind;
  return { piece: { kind: "math", text: text.slice(from, end).trim(), display }, to };
}

function escapeAt(text: string, at: number, { closing }: Reader): Found | undefined {
  const letter = text[at + 1] ?? "";
  const start = at + 2;
  if (letter === "(" || letter === "[") {
    const display = letter === "[";
    const end = closing(display ? "\\]" : "\\)", start);
    const whole = display || end < closing("\n", start);
    if (whole && end > start && end < start + longestFormula) return formula(text, start, end, 2, display);
  }
  if (letter === "\n") return { piece: { kind: "break" }, to: start };
  return /[!-/:-@[-`{-~]/.test(letter) ? { piece: letter, to: start } : undefined;
}

function codeAt(text: string, at: number, { closingRun }: Reader): Found {
  const count = runLength(text, at);
  const start = at + count;
  const end = closingRun(text.slice(at, start), start);
  if (end >= text.length) return { piece: text.slice(at, start), to: start };
  const code = text.slice(start, end).replaceAll("\n", " ");
  const padded = code.startsWith(" ") && code.endsWith(" ") && /[^ ]/.test(code);
  return { piece: { kind: "code", text: padded ? code.slice(1, -1) : code }, to: end + count };
}

/** One dollar is a price, two are a formula; alone on its line it is shown large. */
function formulaAt(text: string, at: number, { closingRun }: Reader): Found | undefined {
  const count = runLength(text, at);
  const start = at + count;
  const end = count > 1 ? closingRun(text.slice(at, start), start) : text.length;
  if (end >= text.length) return { piece: text.slice(at, start), to: start };
  const alone =
    (at === 0 || text[at - 1] === "\n") && /^(?:\n|$)/.test(text.slice(end + count, end + count + 1));
  return formula(text, start, end, count, alone);
}

const angled = /<(?:(br)\s*\/?|([a-z][a-z\d+.-]{1,31}:[^\s<>]*)|([\w.!#$%&'*+/=?^`{|}~-]+@[\w.-]+))>/iy;

function angledAt(text: string, at: number): Found | undefined {
  const [whole, feed, address, mail] = matchAt(angled, text, at) ?? [];
  if (whole === undefined) return undefined;
  const to = at + whole.length;
  if (feed) return { piece: { kind: "break" }, to };
  return { piece: { kind: "link", href: address ?? `mailto:${mail}`, children: [(address ?? mail)!] }, to };
}

/** Each mark of a run may stand for one more emphasis around the same words. */
const longestRun = 12;

/**
 * Marks open before a word and close behind one. Chinese has no blanks between words: beside it punctuation does
 * not keep a mark from opening or closing.
 */
function runAt(text: string, at: number): Found {
  const mark = text[at]!;
  const count = runLength(text, at);
  const to = at + count;
  if (count > longestRun || (mark === "~" && count !== 2)) return { piece: text.slice(at, to), to };
  const before = letterBefore(text, at);
  const after = letterAt(text, to);
  // Between digits one multiplies, and more may only end what was begun, as in "**2024**12 月".
  const digits = /^\d\d$/.test(before + after);
  if (digits && count === 1) return { piece: text.slice(at, to), to };
  const loose = (letter: string) => isSpace(letter) || isPunctuation(letter) || isWide(letter);
  const left = !isSpace(after) && (!isPunctuation(after) || loose(before));
  const right = !isSpace(before) && (!isPunctuation(before) || loose(after));
  const word = mark === "_";
  return {
    piece: {
      kind: "run",
      mark,
      length: count,
      count,
      opens: left && !digits && (!word || !right || !isLetter(before)),
      closes: right && (!word || !left || !isLetter(after)),
    },
    to,
  };
}

const longestLabel = 1000;
const labelled = /\]\[((?:[^[\]\\]|\\.)*)\]/y;

/** Where the link or picture leads whose text ends here. */
function targetBehind(
  text: string,
  at: number,
  { from }: Bracket,
  { links }: References,
): { target: Target; to: number } | undefined {
  const inline = targetAt(text, at + 1);
  if (inline || links.size === 0) return inline;
  const [whole = "]", label] = matchAt(labelled, text, at) ?? [];
  if (!label && at - from > longestLabel) return undefined;
  const target = links.get(labelOf(label || text.slice(from, at)));
  return target && { target, to: at + whole.length };
}

function linkOf({ image }: Bracket, { href, title }: Target, children: Inline[]): Inline {
  const more = title === undefined ? {} : { title };
  if (!image) return { kind: "link", href, children: children.flatMap(unlinked), ...more };
  const alt = wordsOf(children);
  // Fetched unasked, it might do for the person what only a press may.
  if (isPersonal(href, true)) return { kind: "link", href, children: [alt || "图片"], ...more };
  return { kind: "image", src: href, alt, ...more };
}

/** Addresses that stand bare in the text of a link are no links of their own. */
const unlinked = (piece: Inline): Inline[] =>
  typeof piece === "object" && piece.kind === "link" ? piece.children : [piece];

/** What the pieces say; `own` may say one in its own way. */
export const wordsOf = (
  pieces: readonly Inline[],
  own: (piece: Exclude<Inline, string>) => string | undefined = () => undefined,
): string =>
  pieces
    .map((piece) => {
      if (typeof piece === "string") return piece;
      const words = own(piece);
      if (words !== undefined) return words;
      if ("children" in piece) return wordsOf(piece.children, own);
      if ("text" in piece) return piece.text;
      return piece.kind === "image" ? piece.alt : "";
    })
    .join("");

/** So deep may emphasis stand inside emphasis. */
const deepest = 50;

/** Pairs the emphasis marks; marks without a partner are text. */
function joined(pieces: readonly Piece[]): Inline[] {
  const line: Piece[] = [];
  /** Places in the line whose marks wait for a partner. */
  const waiting: number[] = [];
  for (const piece of pieces) {
    if (!isRun(piece)) {
      line.push(piece);
      continue;
    }
    let { count } = piece;
    while (piece.closes && count > 0) {
      const place = waiting.findLastIndex((at) => pairs(line[at] as Run, piece));
      if (place < 0) break;
      const at = waiting[place]!;
      const opener = line[at] as Run;
      const children = settled(line.splice(at + 1));
      const used = Math.min(opener.count, count, 2);
      opener.count -= used;
      count -= used;
      waiting.length = opener.count === 0 ? place : place + 1;
      if (opener.count === 0) line.pop();
      line.push({ kind: piece.mark === "~" ? "del" : used === 2 ? "strong" : "em", children });
    }
    if (count === 0) continue;
    if (piece.opens && waiting.length < deepest) waiting.push(line.length);
    line.push({ ...piece, count });
  }
  return settled(line);
}

const pairs = (opener: Run, closer: Run): boolean =>
  opener.mark === closer.mark &&
  (!(opener.closes || closer.opens) ||
    (opener.length + closer.length) % 3 !== 0 ||
    (opener.length % 3 === 0 && closer.length % 3 === 0));

/** Texts side by side become one. */
function settled(pieces: readonly Piece[]): Inline[] {
  const lines: Inline[] = [];
  for (const piece of pieces) {
    const next = isRun(piece)
      ? piece.mark.repeat(piece.count)
      : isBracket(piece)
        ? piece.image
          ? "!["
          : "["
        : piece;
    const last = lines.at(-1);
    if (typeof next === "string" && typeof last === "string") lines[lines.length - 1] = last + next;
    else if (next !== "") lines.push(next);
  }
  return lines;
}
