import { isQuoteLine, type MentionTarget, mentionFinder } from "../../app/model/draft.ts";

// A draft as the editor shows it: rows of text in which names and quotes stand as single characters.

interface Quote {
  kind: "quote";
  /** As they stand in the draft, with the blank line that belongs to them. */
  lines: string;
}

export type Piece = string | MentionTarget | Quote;
export type Pieces = readonly Piece[];

export interface Row {
  pieces: Pieces;
  /** Goes on with the line of the row before: an endless line stands in several rows. */
  more?: true;
}

/** Between two characters of a row, or at its ends. */
export interface Caret {
  row: number;
  at: number;
}

export const sameCaret = (one: Caret, other: Caret): boolean => one.row === other.row && one.at === other.at;

/** Rows that take the place of others, from `at` on. */
export interface Change {
  at: number;
  before: readonly Row[];
  after: readonly Row[];
  caret: Caret;
}

/** A key costs as much as its row is long: what is longer is cut. */
const longest = 2000;

const sizeOf = (piece: Piece): number => (typeof piece === "string" ? piece.length : 1);
export const lengthOf = (pieces: Pieces): number => pieces.reduce((sum, piece) => sum + sizeOf(piece), 0);

const isQuote = (piece?: Piece): piece is Quote => typeof piece === "object" && piece.kind === "quote";

/** A row holds a quote alone, or none. */
export const quotes = ({ pieces }: Row): boolean => isQuote(pieces[0]);

export const textOf = (pieces: Pieces): string =>
  pieces
    .map((piece) => (typeof piece === "string" ? piece : isQuote(piece) ? piece.lines : `@${piece.name}`))
    .join("");

const sources = new WeakMap<Row, string>();

function sourceOf(row: Row): string {
  const source = sources.get(row) ?? textOf(row.pieces);
  sources.set(row, source);
  return source;
}

export function draftOf(rows: readonly Row[]): string {
  let draft = "";
  for (const row of rows) draft += row === rows[0] || row.more ? sourceOf(row) : `\n${sourceOf(row)}`;
  return draft;
}

/** The lines that rows show. */
export function linesOf(rows: readonly Row[]): Pieces[] {
  const lines: Pieces[] = [];
  for (const { pieces, more } of rows) lines.push(more ? joined(lines.pop()!, pieces) : pieces);
  return lines;
}

export const endOf = (rows: readonly Row[]): Caret => ({
  row: rows.length - 1,
  at: lengthOf(rows.at(-1)!.pieces),
});

export function cutOut(pieces: Pieces, from: number, to = Number.POSITIVE_INFINITY): Piece[] {
  let at = 0;
  return pieces.flatMap((piece) => {
    const start = at;
    at += sizeOf(piece);
    if (at <= from || start >= to) return [];
    return typeof piece === "string" ? piece.slice(Math.max(0, from - start), to - start) : piece;
  });
}

/** One after the other, texts that touch as one. */
export function joined(...runs: Pieces[]): Piece[] {
  const all: Piece[] = [];
  for (const piece of runs.flat()) {
    const last = all.at(-1);
    if (piece === "") continue;
    if (typeof piece !== "string" || typeof last !== "string") all.push(piece);
    else all[all.length - 1] = last + piece;
  }
  return all;
}

/** The rows of one line. */
function rowsOfLine(line: Pieces): Row[] {
  const at = line.findIndex(isQuote);
  if (at >= 0) {
    const [before, after] = [line.slice(0, at), line.slice(at + 1)];
    return [
      ...(before.length > 0 ? rowsOfLine(before) : []),
      { pieces: [line[at]!] },
      ...(after.length > 0 ? rowsOfLine(after) : []),
    ];
  }
  const rows: Row[] = [];
  let rest = line;
  while (lengthOf(rest) > longest) {
    const end = longest - (halfway(rest) ? 1 : 0);
    rows.push({ pieces: cutOut(rest, 0, end), ...(rows.length > 0 && { more: true }) });
    rest = cutOut(rest, end);
  }
  return [...rows, { pieces: rest, ...(rows.length > 0 && { more: true }) }];
}

/** Whether a cut would go through a character. */
function halfway(pieces: Pieces): boolean {
  const [next] = cutOut(pieces, longest, longest + 1);
  return typeof next === "string" && next >= "\udc00" && next <= "\udfff";
}

export function rowsOf(draft: string, targets: readonly MentionTarget[]): Row[] {
  const named = mentionFinder(targets);
  const lines = draft.split("\n");
  const rows: Row[] = [];
  let from = 0;
  while (from < lines.length) {
    let to = from;
    while (to < lines.length && isQuoteLine(lines[to]!)) to++;
    if (to === from) {
      const line = named(lines[from]!);
      rows.push(...rowsOfLine(line.map((piece) => (typeof piece === "string" ? piece : { ...piece }))));
      from++;
      continue;
    }
    const blank = lines[to]?.trim() === "";
    if (blank) to++;
    const quote = lines.slice(from, to).join("\n");
    // There is always a row to write in behind a quote.
    const last = to === lines.length;
    rows.push({ pieces: [{ kind: "quote", lines: last && !blank ? `${quote}\n` : quote }] });
    if (last) rows.push({ pieces: [] });
    from = to;
  }
  return rows;
}

/** Puts lines in the place of what stands between two places. */
export function replace(rows: readonly Row[], from: Caret, to: Caret, lines: readonly Pieces[]): Change {
  const row = rows[from.row]!;
  if (from.row === to.row && lines.length === 1 && !quotes(row)) {
    const start = joined(cutOut(row.pieces, 0, from.at), lines[0]!);
    const pieces = joined(start, cutOut(row.pieces, to.at));
    if (lengthOf(pieces) <= 2 * longest && !pieces.some(isQuote)) {
      const caret = { row: from.row, at: lengthOf(start) };
      return { at: from.row, before: [row], after: [{ ...row, pieces }], caret };
    }
  }
  let first = from.row;
  while (rows[first]!.more) first--;
  let last = to.row;
  while (rows[last + 1]?.more) last++;
  const whole = (some: readonly Row[]) => some.flatMap(({ pieces }) => pieces);
  const head = [...whole(rows.slice(first, from.row)), ...cutOut(row.pieces, 0, from.at)];
  const tail = [...cutOut(rows[to.row]!.pieces, to.at), ...whole(rows.slice(to.row + 1, last + 1))];

  const upTo = [...lines];
  upTo[0] = joined(head, upTo[0]!);
  const end = upTo.pop()!;
  const above = upTo.flatMap(rowsOfLine);
  const ending = rowsOfLine(joined(end, tail));
  const caret = placeIn(ending, lengthOf(end));
  return {
    at: first,
    before: rows.slice(first, last + 1),
    after: [...above, ...ending],
    caret: { row: first + above.length + caret.row, at: caret.at },
  };
}

/** Behind a quote the next row begins. */
function placeIn(rows: readonly Row[], offset: number): Caret {
  let at = offset;
  let row = 0;
  while (row < rows.length - 1) {
    const length = lengthOf(rows[row]!.pieces);
    if (quotes(rows[row]!) ? at < length : at <= length) break;
    at -= length;
    row++;
  }
  return { row, at };
}

/** The rows between two places. */
export const between = (rows: readonly Row[], from: Caret, to: Caret): Row[] =>
  rows.slice(from.row, to.row + 1).map((row, index) => {
    const end = from.row + index === to.row ? to.at : undefined;
    return { ...row, pieces: cutOut(row.pieces, index === 0 ? from.at : 0, end) };
  });

/**
 * What a deletion from a caret takes of all that the browser would take: no more than the next row, and of a line
 * that is deleted up to its end no more than that line. At a line's end beside a quote it takes the quote, and a
 * character where an endless line goes on in the next row.
 */
export function taken(rows: readonly Row[], start: Caret, end: Caret, kind: string): [Caret, Caret] {
  const forward = kind.endsWith("Forward");
  const line = kind.includes("Line");
  const endOfRow = (row: number): Caret => ({ row, at: lengthOf(rows[row]!.pieces) });
  let [from, to] = [start, end];
  if (from.row < to.row && (line || from.row + 1 < to.row)) {
    if (forward)
      to = line && from.at < endOfRow(from.row).at ? endOfRow(from.row) : { row: from.row + 1, at: 0 };
    else from = line && to.at > 0 ? { row: to.row, at: 0 } : endOfRow(to.row - 1);
  }
  const length = endOfRow(from.row).at;
  if (from.row === to.row || from.at < length || to.at > 0) return [from, to];

  const [one, other] = [rows[from.row]!, rows[to.row]!];
  if (other.more) {
    return forward
      ? [from, { row: to.row, at: sizeOf(characters(other.pieces[0]!)[0]!) }]
      : [{ row: from.row, at: length - sizeOf(characters(one.pieces.at(-1)!).at(-1)!) }, to];
  }
  if (quotes(one)) return forward ? [to, to] : [{ row: from.row, at: 0 }, to];
  if (!quotes(other) || length === 0) return [from, to];
  return [to, rows[to.row + 1] ? { row: to.row + 1, at: 0 } : { row: to.row, at: 1 }];
}

const characters = (piece: Piece): Piece[] => (typeof piece === "string" ? [...piece] : [piece]);
