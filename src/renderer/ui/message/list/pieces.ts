import type { ChatLine } from "../../../app/model/lines.ts";
import { sameList } from "../../../app/model/same.ts";

/** Things that follow one another and are kept together. */
interface Piece<T> {
  key: number;
  items: T[];
  /** In view, or next to what is: drawn at once. The others follow when there is time. */
  near: boolean;
}

/** What is known of a row before it is drawn. */
export interface Planned {
  line: ChatLine;
  /** The same before and after the gateway has given a message its own id. */
  key: string;
  /** Space above, in pixels. */
  gap: number;
  /** The time stands above it. */
  stamp?: number;
}

/** Rows that are drawn together. */
export type Section<R extends Planned = Planned> = Piece<R>;

/** Sections that rest together, as long as all are out of sight. */
export type Chapter<R extends Planned = Planned> = Piece<Section<R>>;

interface Cutting<T> {
  /** Cuts what is new at the beginning. */
  cut(items: T[]): T[][];
  /** New things at the end join the last piece while it holds fewer. */
  most: number;
  /** Is in view at first, in place of the end. */
  start?(item: T): boolean;
}

/** Things stay in their piece, whatever comes before or behind; a piece whose things stayed keeps its identity. */
function createPieces<T extends { key: string | number }>({ cut, most, start }: Cutting<T>) {
  let pieces: Piece<T>[] = [];
  let made = 0;
  const make = (items: T[], near: boolean): Piece<T> => ({ key: made++, items, near });

  return (items: readonly T[]): Piece<T>[] => {
    const homes = new Map(pieces.flatMap((piece) => piece.items.map(({ key }) => [key, piece] as const)));
    const earlier: T[] = [];
    const parts: { home?: Piece<T>; items: T[] }[] = [{ items: earlier }];
    const placed = new Set<Piece<T>>();
    for (const item of items) {
      const part = parts.at(-1)!;
      const home = homes.get(item.key);
      const full = !home && part.items !== earlier && part.items.length >= most;
      if (full || (home && !placed.has(home))) parts.push({ home, items: [item] });
      else part.items.push(item);
      if (home) placed.add(home);
    }
    const cuts = earlier.length > 0 ? cut(earlier) : [];
    const from = start ? cuts.findIndex((one) => one.some(start)) : -1;
    const next = [
      ...cuts.map((one, index) =>
        make(one, from < 0 ? index === cuts.length - 1 : index === from || index === from + 1),
      ),
      ...parts.slice(1).map(({ home, items }) => {
        if (!home) return make(items, true);
        const kept = sameList(home.items, items);
        return kept === home.items ? home : { ...home, items: kept };
      }),
    ];
    pieces = sameList(pieces, next);
    return pieces;
  };
}

/** A guess at the pixels that a row takes, for as long as it is not drawn. */
function roughHeight({ line, gap, stamp }: Planned): number {
  const around = gap + (stamp === undefined ? 0 : 50);
  if (line.role === "notice") return around + 24;
  if (line.role !== "user" && line.role !== "bot") return around + 120;
  const perLine = line.role === "user" ? 36 : 48;
  const lines = Math.ceil(line.text.length / perLine);
  const breaks = line.text.split("\n", 40).length - 1;
  return around + 16 + 23 * lines + 11 * breaks + 72 * line.files.length;
}

export const heightOf = ({ items }: Section<Planned>): number =>
  items.reduce((sum, row) => sum + roughHeight(row), 0);

/** Equal pieces, counted from the end. */
function split<T>(items: readonly T[], size: number): T[][] {
  const count = Math.ceil(items.length / size);
  return Array.from({ length: count }, (_, index) => {
    const end = items.length - (count - 1 - index) * size;
    return items.slice(Math.max(0, end - size), end);
  });
}

/** First what fills a screen, from the end on: it is all that a chat needs to open. */
function splitBelow<R extends Planned>(rows: readonly R[], screen: number): R[][] {
  let from = rows.length;
  for (let height = 0; from > 0 && height < screen; ) height += roughHeight(rows[--from]!);
  return [...split(rows.slice(0, from), 16), rows.slice(from)];
}

/** Keeps a chat's rows in sections and chapters. It opens at its end, or at the row `start`. */
export function createChapters<R extends Planned = Planned>(
  screen: number,
  start?: string,
): (rows: readonly R[]) => Chapter<R>[] {
  const sections = createPieces<R>({
    cut: (rows) => splitBelow(rows, screen),
    // A long reply that ends wakes its whole chapter: what is new stands in small ones.
    most: 4,
    ...(start !== undefined && { start: ({ key }) => key === start }),
  });
  const chapters = createPieces<Section<R>>({ cut: (all) => split(all, 8), most: 8 });
  return (rows) => chapters(sections(rows));
}
