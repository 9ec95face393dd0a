import { useVirtualizer } from "@tanstack/react-virtual";
import { memo, type PointerEvent, useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { systemKeys } from "../kit/keys.ts";
import { type Cell, copiedText, cornersOf, type Range, referenceOf, sumUp } from "./cells.ts";
import { tooWide, widthsOf } from "./columns.ts";
import styles from "./Sheet.module.css";

const rowHeight = 28;
/** Columns that come and go together. */
const group = 6;
const copiedMs = 1200;
/** A longer text shows whole as the cell's tip. */
const short = 30;
/** More letters than fit into a cell, and into the strip: a cell may hold a whole book. */
const [cellLetters, stripLetters] = [200, 1000];

const within = (value: number, count: number): number => Math.max(0, Math.min(count - 1, value));

const arrows: Readonly<Record<string, [rows: number, columns: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** A table of any size: ranges of its cells can be chosen, added up and copied. The tone stands around it. */
export function Sheet({ rows }: { rows: readonly string[][] }) {
  const widths = useMemo(() => widthsOf(rows), [rows]);
  const gutter = 20 + 8 * Math.max(2, String(rows.length).length);
  const place = useRef<HTMLDivElement>(null);
  const ground = useRef<HTMLDivElement>(null);
  const [chosen, setRange] = useState<Range>();
  // Another sheet of the workbook may be smaller.
  const range = useMemo(() => {
    const inside = ({ row, column }: Cell): Cell => ({
      row: within(row, rows.length),
      column: within(column, widths.length),
    });
    return chosen && rows.length > 0 ? { anchor: inside(chosen.anchor), end: inside(chosen.end) } : undefined;
  }, [chosen, rows, widths]);
  const [copied, setCopied] = useState(false);

  // Both hear of each scrolling: one drawing serves the two.
  const shared = { getScrollElement: () => place.current, useFlushSync: false };
  const lines = useVirtualizer({
    count: rows.length,
    ...shared,
    estimateSize: () => rowHeight,
    overscan: 8,
  });
  const columns = useVirtualizer({
    horizontal: true,
    count: widths.length,
    ...shared,
    estimateSize: (index) => widths[index]!,
    paddingStart: gutter,
    scrollPaddingStart: gutter,
    overscan: 1,
  });
  const shownColumns = columns.getVirtualItems();
  // Rows are drawn anew only when a whole group of columns comes or goes.
  const first = Math.floor((shownColumns[0]?.index ?? 0) / group) * group;
  const last = Math.ceil(((shownColumns.at(-1)?.index ?? -1) + 1) / group) * group - 1;
  const starts = useMemo(() => {
    let at = gutter;
    return widths.map((width) => {
      at += width;
      return at - width;
    });
  }, [widths, gutter]);
  const end = (column: number) => starts[column]! + widths[column]!;

  const select = (anchor: Cell, to: Cell) => {
    setRange({ anchor, end: to });
    lines.scrollToIndex(to.row);
    columns.scrollToIndex(to.column);
  };

  const cellAt = ({ clientX, clientY }: PointerEvent): Cell => {
    const { left, top } = ground.current!.getBoundingClientRect();
    const column = starts.findLastIndex((start) => start <= clientX - left);
    return {
      row: within(Math.floor((clientY - top) / rowHeight), rows.length),
      column: within(column, widths.length),
    };
  };

  const onKey = useRef<(event: KeyboardEvent) => void>(() => {});
  onKey.current = (event) => {
    const written = (event.target as Element).closest?.("input, textarea, [contenteditable=true]");
    if (written || rows.length === 0) return;
    const command = event.metaKey || event.ctrlKey;
    const key = event.key.toLowerCase();
    const arrow = arrows[event.key];
    if (command && key === "a") {
      setRange({ anchor: { row: 0, column: 0 }, end: { row: rows.length - 1, column: widths.length - 1 } });
    } else if (command && key === "c" && range) {
      navigator.clipboard.writeText(copiedText(rows, cornersOf(range))).then(
        () => setCopied(true),
        () => {},
      );
    } else if (arrow && range && !command && !event.altKey) {
      const [down, right] = arrow;
      const from = event.shiftKey ? range.end : range.anchor;
      const to = {
        row: within(from.row + down, rows.length),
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
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), copiedMs);
    return () => clearTimeout(timer);
  }, [copied]);

  const shownLines = lines.getVirtualItems();
  const corners = range && cornersOf(range);
  const many = corners && (corners.top !== corners.bottom || corners.left !== corners.right);
  return (
    <div className={styles.sheet}>
      <div className={styles.strip}>
        <About rows={rows} range={useDeferredValue(range)} />
        {range && <span className={styles.copy}>{copied ? "已复制" : systemKeys("⌘C 复制")}</span>}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a table element lays out all its rows */}
      <div
        ref={place}
        className={styles.place}
        role="grid"
        aria-label="表格"
        aria-rowcount={rows.length}
        aria-colcount={widths.length}
        tabIndex={0}
        onPointerDown={(event) => {
          const onGround = ground.current?.contains(event.target as Node);
          if (event.button !== 0 || !onGround || rows.length === 0) return;
          const cell = cellAt(event);
          select(event.shiftKey && range ? range.anchor : cell, cell);
          event.currentTarget.setPointerCapture(event.pointerId);
        }}
        onPointerMove={(event) => {
          if (!(event.buttons & 1) || !range || !event.currentTarget.hasPointerCapture(event.pointerId))
            return;
          const cell = cellAt(event);
          if (cell.row !== range.end.row || cell.column !== range.end.column) select(range.anchor, cell);
        }}
      >
        <div
          ref={ground}
          className={styles.ground}
          style={{ width: columns.getTotalSize(), height: lines.getTotalSize() }}
        >
          <div className={styles.numbers} style={{ width: gutter }} aria-hidden="true">
            {shownLines.map(({ index, start }) => (
              <span
                key={index}
                data-chosen={(corners && index >= corners.top && index <= corners.bottom) || undefined}
                style={{ top: start }}
              >
                {index + 1}
              </span>
            ))}
          </div>
          {shownLines.map(({ index, start }) => (
            <Row
              key={index}
              index={index}
              start={start}
              cells={rows[index]!}
              starts={starts}
              widths={widths}
              first={first}
              last={last}
            />
          ))}
          {corners && many && (
            <div
              className={styles.range}
              style={{
                left: starts[corners.left],
                top: corners.top * rowHeight,
                width: end(corners.right) - starts[corners.left]!,
                height: (corners.bottom - corners.top + 1) * rowHeight,
              }}
            />
          )}
          {range && (
            <div
              className={styles.anchor}
              style={{
                left: starts[range.anchor.column],
                top: range.anchor.row * rowHeight,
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

interface RowProps {
  index: number;
  start: number;
  cells: readonly string[];
  starts: readonly number[];
  widths: readonly number[];
  /** The columns that are in view. */
  first: number;
  last: number;
}

const Row = memo(function Row({ index, start, cells, starts, widths, first, last }: RowProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements lint/a11y/useFocusableInteractive: see the grid, which has the focus
    <div
      className={styles.row}
      role="row"
      aria-rowindex={index + 1}
      data-head={index === 0 || undefined}
      style={{ top: start }}
    >
      {starts.slice(first, last + 1).map((left, at) => {
        const column = first + at;
        const text = cells[column] ?? "";
        return (
          // biome-ignore lint/a11y/useSemanticElements lint/a11y/useFocusableInteractive: see the grid
          <span
            key={column}
            className={styles.cell}
            role="gridcell"
            aria-colindex={column + 1}
            data-cut={tooWide(text) || undefined}
            title={text.length > short ? text : undefined}
            style={{ left, width: widths[column] }}
          >
            {text.slice(0, cellLetters)}
          </span>
        );
      })}
    </div>
  );
});

/** What is chosen, or how one chooses. */
const About = memo(function About({ rows, range }: { rows: readonly string[][]; range?: Range }) {
  if (!range)
    return (
      <span className={styles.said}>
        {systemKeys("点格子选中，方向键移动，按住 Shift 扩大选区，⌘A 全选，⌘C 复制。")}
      </span>
    );
  const corners = cornersOf(range);
  const { top, left, bottom, right } = corners;
  const single = top === bottom && left === right;
  return (
    <>
      <b>{referenceOf(corners)}</b>
      <span className={styles.said}>
        {single ? rows[top]?.[left]?.slice(0, stripLetters) : sumUp(rows, corners)}
      </span>
    </>
  );
});
