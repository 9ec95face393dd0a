import { type RefObject, useMemo, useState } from "react";
import type { Group, PaletteItem } from "./items.ts";

/** A heading, or an item with its place among the items. */
type Row = { group: Group } | { item: PaletteItem; index: number };

const headHeight = 34;
const shortHeight = 44;
const tallHeight = 54;

/** Below the last row. */
const rest = 8;
/** The list is never taller. */
const room = 656;
/** So far out of sight are rows drawn, for as long a way without drawing again. */
const margin = 100;

const heightOf = (row: Row): number =>
  "group" in row ? headHeight : row.item.sub ? tallHeight : shortHeight;

/** The items under the headings of their groups, of which only those in sight are drawn. */
export function useRows(list: RefObject<HTMLElement | null>, items: readonly PaletteItem[]) {
  const { rows, height } = useMemo(() => {
    let height = 0;
    const place = (row: Row) => {
      const top = height;
      height += heightOf(row);
      return { row, top, end: height };
    };
    const rows = items.flatMap((item, index) => [
      ...(item.group === items[index - 1]?.group ? [] : [place({ group: item.group })]),
      place({ item, index }),
    ]);
    return { rows, height: height + rest };
  }, [items]);

  const [scrolled, setScrolled] = useState(0);
  // Fewer items than before may not reach that far.
  const from = Math.min(scrolled, Math.max(0, height - room)) - margin;
  const onScroll = () => setScrolled(Math.floor(list.current!.scrollTop / margin) * margin);
  const scroll = (top: number) => {
    list.current!.scrollTop = top;
    onScroll();
  };
  return {
    height,
    drawn: rows
      .filter(({ top, end }) => end > from && top < from + room + 2 * margin)
      .map(({ row, top, end }) => ({
        row,
        key: "group" in row ? row.group : row.item.key,
        place: { height: end - top, transform: `translateY(${top}px)` },
      })),
    onScroll,
    toStart: () => scroll(0),
    /** Scrolls no further than it takes to see the item. */
    show(index: number) {
      const at = rows.findIndex(({ row }) => "item" in row && row.index === index);
      const before = rows[at - 1];
      // The heading comes along with the first of its group.
      const { top } = before && "group" in before.row ? before : rows[at]!;
      const { scrollTop, clientHeight } = list.current!;
      const lowest = rows[at]!.end + rest - clientHeight;
      scroll(Math.min(top, Math.max(scrollTop, lowest)));
    },
  };
}
