import { useVirtualizer } from "@tanstack/react-virtual";
import { type RefObject, useCallback, useMemo } from "react";
import type { Group, PaletteItem } from "./items.ts";

/** A heading, or an item with its place among the items. */
type Row = { group: Group } | { item: PaletteItem; index: number };

const headHeight = 34;
const shortHeight = 44;
const tallHeight = 54;

const heightOf = (row: Row | undefined): number => {
  if (!row || "group" in row) return headHeight;
  return row.item.sub ? tallHeight : shortHeight;
};

const keyOf = (row: Row | undefined): string => {
  if (!row) return "";
  return "group" in row ? row.group : row.item.key;
};

/** The items under the headings of their groups, of which only those in sight are drawn. */
export function useRows(list: RefObject<HTMLElement | null>, items: readonly PaletteItem[]) {
  const rows = useMemo(
    () =>
      items.flatMap((item, index): Row[] =>
        item.group === items[index - 1]?.group ? [{ item, index }] : [{ group: item.group }, { item, index }],
      ),
    [items],
  );
  const seen = useVirtualizer({
    count: rows.length,
    getScrollElement: () => list.current,
    estimateSize: (at) => heightOf(rows[at]),
    // A new function tells that the heights are others.
    getItemKey: useCallback((at: number) => keyOf(rows[at]), [rows]),
    overscan: 2,
    initialRect: { width: 612, height: 656 },
    paddingEnd: 8,
  });
  return {
    height: seen.getTotalSize(),
    drawn: seen.getVirtualItems().flatMap(({ index, key, start, size }) => {
      const row = rows[index];
      return row ? [{ row, key, place: { height: size, transform: `translateY(${start}px)` } }] : [];
    }),
    /** Scrolls no further than it takes to see the item. */
    show(index: number) {
      const at = rows.findIndex((row) => "item" in row && row.index === index);
      // The heading comes along with the first of its group.
      if (at > 0 && "group" in rows[at - 1]!) seen.scrollToIndex(at - 1, { align: "auto" });
      seen.scrollToIndex(at, { align: "auto" });
    },
  };
}
