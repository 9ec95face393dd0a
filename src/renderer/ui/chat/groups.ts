import { sameList } from "../../app/model/same.ts";
import type { Row } from "./rows.ts";

/** Rows that are drawn together. */
export interface Group {
  key: number;
  rows: Row[];
  /** In view, or next to what is: drawn at once. The others follow when there is time. */
  near: boolean;
}

const size = 16;
const mostJoined = 24;

/** A guess at the pixels that a row takes, for as long as it is not drawn. */
function roughHeight({ line, gap, stamp }: Row): number {
  const around = gap + (stamp === undefined ? 0 : 50);
  if (line.role === "notice") return around + 24;
  if (line.role !== "user" && line.role !== "bot") return around + 120;
  const perLine = line.role === "user" ? 36 : 48;
  const lines = Math.ceil(line.text.length / perLine);
  const breaks = line.text.split("\n", 40).length - 1;
  return around + 16 + 23 * lines + 11 * breaks + 72 * line.files.length;
}

export const heightOf = ({ rows }: Group): number => rows.reduce((sum, row) => sum + roughHeight(row), 0);

/** What fills a screen from the end on, and then equal pieces. */
function cut(rows: Row[], screen: number): Row[][] {
  let from = rows.length;
  for (let height = 0; from > 0 && height < screen; ) height += roughHeight(rows[--from]!);
  const pieces = [rows.slice(from)];
  for (; from > 0; from -= size) pieces.unshift(rows.slice(Math.max(0, from - size), from));
  return pieces;
}

/**
 * Keeps a chat's rows in groups. A row stays in its group; new ones at the end join the last while it is small, and
 * earlier ones make groups of their own. The chat opens at its end, or at the row `start`. A group whose rows stayed the same keeps its identity.
 */
export function createGroups(screen: number, start?: string): (rows: readonly Row[]) => Group[] {
  let groups: Group[] = [];
  let made = 0;
  const make = (rows: Row[], near: boolean): Group => ({ key: made++, rows, near });

  return (rows) => {
    const homes = new Map(groups.flatMap((group) => group.rows.map(({ key }) => [key, group] as const)));
    const earlier: Row[] = [];
    const parts: { home?: Group; rows: Row[] }[] = [{ rows: earlier }];
    const placed = new Set<Group>();
    for (const row of rows) {
      const part = parts.at(-1)!;
      const home = homes.get(row.key);
      const full = !home && part.rows !== earlier && part.rows.length >= mostJoined;
      if (full || (home && !placed.has(home))) parts.push({ home, rows: [row] });
      else part.rows.push(row);
      if (home) placed.add(home);
    }
    const pieces = earlier.length > 0 ? cut(earlier, screen) : [];
    const from = pieces.findIndex((piece) => piece.some(({ key }) => key === start));
    const next = [
      ...pieces.map((piece, index) =>
        make(piece, from < 0 ? index === pieces.length - 1 : index === from || index === from + 1),
      ),
      ...parts.slice(1).map(({ home, rows }) => {
        if (!home) return make(rows, true);
        const kept = sameList(home.rows, rows);
        return kept === home.rows ? home : { ...home, rows };
      }),
    ];
    groups = sameList(groups, next);
    return groups;
  };
}
