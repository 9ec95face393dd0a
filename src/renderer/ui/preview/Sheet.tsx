/*
 * Draws just the rows in view of a table and lets ranges be chosen with pointer and keys. What was
 * chosen is kept as it was asked for, and a range clamped to the present table is derived from it
 * for drawing, copying and the strip. Pointer and arrow keys both go through select, which also
 * scrolls the moved cell into view. Rows are placed by arithmetic alone, so each must be exactly
 * rowHeight high.
 */
import { type PointerEvent, useEffect, useMemo, useRef, useState } from "react";
import { systemKeys } from "../kit/keyboard.ts";
import { Chosen } from "./Chosen.tsx";
import { type Cell, cornersOf, type Range } from "./cells.ts";
import type { Table } from "./columns.ts";
import styles from "./Sheet.module.css";
import { SheetRow } from "./SheetRow.tsx";
import { useCopying } from "./useCopying.ts";
import { groundHeight, paceOf, rowHeight, useInView } from "./useInView.ts";

/**
 * The nearest valid index: -1 becomes 0 and Infinity the last one. With a count of 0 it still
 * gives 0, so callers check for an empty table themselves.
 */
const within = (value: number, count: number): number => Math.max(0, Math.min(count - 1, value));

const arrows: Readonly<Record<string, [rows: number, columns: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** A table of any size: ranges of its cells can be chosen, added up and copied. The tone stands around it. */
export function Sheet({ table }: { table: Table }) {
  const { count, expected, widths } = table;
  // Room for the row numbers, at least two digits: 1200 rows take 20 + 8 * 4 = 52. Going by the
  // expected count keeps the columns from shifting while rows come in.
  const gutter = 20 + 8 * Math.max(2, String(expected ?? count).length);
  // Left edges, counted from the ground's own: a gutter of 52 and widths of 100 and 80 give 52 and
  // 152.
  const starts = useMemo(() => {
    let at = gutter;
    return widths.map((width) => {
      at += width;
      return at - width;
    });
  }, [widths, gutter]);
  const end = (column: number) => starts[column]! + widths[column]!;
  const place = useRef<HTMLDivElement>(null);
  const ground = useRef<HTMLDivElement>(null);
  const [chosen, setRange] = useState<Range>();
  // Another sheet of the workbook may be smaller, and the rest of this one may still come.
  const range = useMemo(() => {
    const inside = ({ row, column }: Cell): Cell => ({
      row: within(row, count),
      column: within(column, widths.length),
    });
    return chosen && count > 0 ? { anchor: inside(chosen.anchor), end: inside(chosen.end) } : undefined;
  }, [chosen, count, widths]);
  /** Nothing has come yet, or rows are chosen that are still to come. */
  const unread = expected !== undefined && (count === 0 || chosen?.end.row === Infinity);
  const [copied, copy] = useCopying(table);

  const view = useInView(place, count, starts);
  const shown = Array.from({ length: view.bottom - view.top }, (_, at) => view.top + at);
  // The ground need not be as high as all rows together, so view.ahead is taken off here, and
  // cellAt adds it back. The two must stay in step.
  const topOf = (row: number) => row * rowHeight - view.ahead;

  const select = (anchor: Cell, to: Cell) => {
    setRange({ anchor, end: to });
    const { scrollTop, clientHeight, scrollLeft, clientWidth } = place.current!;
    // Pace turns the scroll position into a distance in rows' pixels and back again. In between,
    // the view moves no further than needed: were rows 30 high, a row at 600 in a window of 400
    // scrolled to 0 would lead to 230.
    const pace = paceOf(count, clientHeight);
    const top = to.row * rowHeight;
    place.current!.scrollTo({
      top: Math.min(top, Math.max(scrollTop * pace, top + rowHeight - clientHeight)) / pace,
      left: Math.min(starts[to.column]! - gutter, Math.max(scrollLeft, end(to.column) - clientWidth)),
    });
  };

  const cellAt = ({ clientX, clientY }: PointerEvent): Cell => {
    // The ground moves as the place scrolls, so its rectangle already accounts for the scrolling.
    const { left, top } = ground.current!.getBoundingClientRect();
    // Over the row numbers no start fits, and the -1 is clamped to the first column.
    const column = starts.findLastIndex((start) => start <= clientX - left);
    return {
      row: within(Math.floor((clientY - top + view.ahead) / rowHeight), count),
      column: within(column, widths.length),
    };
  };

  const onKey = useRef<(event: KeyboardEvent) => void>(() => {});
  onKey.current = (event) => {
    // Keys typed into a field, such as the question below a preview, belong to that field. The
    // target may also be no element and have no closest.
    const written = (event.target as Element).closest?.("input, textarea, [contenteditable=true]");
    if (written || count === 0) return;
    const command = event.metaKey || event.ctrlKey;
    const key = event.key.toLowerCase();
    const arrow = arrows[event.key];
    if (command && key === "a") {
      // Not through select, which would look up a column at Infinity and scroll away from where
      // one is reading.
      setRange({ anchor: { row: 0, column: 0 }, end: { row: Infinity, column: Infinity } });
    } else if (command && key === "c" && range && !unread) {
      copy(cornersOf(range));
    } else if (arrow && range && !command && !event.altKey) {
      const [down, right] = arrow;
      // With rows 2 to 5 chosen from the top, the down arrow alone leaves just row 3, as it goes
      // from the anchor; with Shift the end moves on and the range is 2 to 6.
      const from = event.shiftKey ? range.end : range.anchor;
      const to = {
        row: within(from.row + down, count),
        column: within(from.column + right, widths.length),
      };
      select(event.shiftKey ? range.anchor : to, to);
    } else return;
    event.preventDefault();
  };
  useEffect(() => {
    const hear = (event: KeyboardEvent) => onKey.current(event);
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, []);
  const corners = range && cornersOf(range);
  /** The rows of the range that are drawn. */
  const [first, behind] = corners
    ? [Math.max(corners.top, view.top), Math.min(corners.bottom + 1, view.bottom)]
    : [0, 0];
  // A single cell has only the anchor's frame. A larger range is cut to the drawn rows: 5 to 500
  // in a view from 100 up to 140 gives a box of 40 rows, and one out of sight gives none.
  const many = corners && (corners.top !== corners.bottom || corners.left !== corners.right);
  return (
    <div className={styles.sheet}>
      <div className={styles.strip}>
        <Chosen table={table} range={range} />
        {(range || unread) && (
          <span className={styles.copy}>
            {copied === "copied"
              ? "已复制"
              : copied
                ? "没复制成"
                : unread
                  ? "正在读其余的行…"
                  : systemKeys("⌘C 复制")}
          </span>
        )}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a table element lays out all its rows */}
      <div
        ref={place}
        className={styles.place}
        role="grid"
        aria-label="表格"
        aria-rowcount={count}
        aria-colcount={widths.length}
        tabIndex={0}
        onPointerDown={(event) => {
          // A press beside the cells, as on a scrollbar, chooses nothing.
          const onGround = ground.current?.contains(event.target as Node);
          if (event.button !== 0 || !onGround || count === 0) return;
          const cell = cellAt(event);
          select(event.shiftKey && range ? range.anchor : cell, cell);
          // Captured, the pointer goes on reporting here when it leaves the table, and cellAt
          // clamps it to the edge cells.
          event.currentTarget.setPointerCapture(event.pointerId);
        }}
        onPointerMove={(event) => {
          if (!(event.buttons & 1) || !range || !event.currentTarget.hasPointerCapture(event.pointerId))
            return;
          const cell = cellAt(event);
          // Most moves stay within one cell; without this check each would render and scroll
          // again.
          if (cell.row !== range.end.row || cell.column !== range.end.column) select(range.anchor, cell);
        }}
      >
        <div
          ref={ground}
          className={styles.ground}
          style={{ width: widths.length > 0 ? end(widths.length - 1) : gutter, height: groundHeight(count) }}
        >
          <div className={styles.numbers} style={{ width: gutter }} aria-hidden="true">
            {shown.map((index) => (
              <span
                key={index}
                data-chosen={(corners && index >= corners.top && index <= corners.bottom) || undefined}
                style={{ top: topOf(index) }}
              >
                {index + 1}
              </span>
            ))}
          </div>
          {shown.map((index) => (
            <SheetRow
              key={index}
              table={table}
              index={index}
              top={topOf(index)}
              starts={starts}
              left={view.left}
              right={view.right}
            />
          ))}
          {corners && many && first < behind && (
            <div
              className={styles.range}
              style={{
                left: starts[corners.left],
                top: topOf(first),
                width: end(corners.right) - starts[corners.left]!,
                height: (behind - first) * rowHeight,
              }}
            />
          )}
          {range && range.anchor.row >= view.top && range.anchor.row < view.bottom && (
            <div
              className={styles.anchor}
              style={{
                left: starts[range.anchor.column],
                top: topOf(range.anchor.row),
                width: widths[range.anchor.column],
                height: rowHeight,
              }}
            />
          )}
        </div>
      </div>
    </div>
  );
}
