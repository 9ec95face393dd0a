import { memo, useMemo } from "react";
import { type Table, tooWide } from "./columns.ts";
import styles from "./Sheet.module.css";

/** A longer text shows whole as the cell's tip. */
const short = 30;
/** More letters than fit into a cell, which may hold a whole book. */
const mostLetters = 200;

interface SheetRowProps {
  table: Table;
  index: number;
  top: number;
  starts: readonly number[];
  /** The first column that is drawn, and the first behind them. */
  left: number;
  right: number;
}

export const SheetRow = memo(function SheetRow({ table, index, top, starts, left, right }: SheetRowProps) {
  const cells = useMemo(() => table.row(index), [table, index]);
  return (
    // biome-ignore lint/a11y/useSemanticElements lint/a11y/useFocusableInteractive: see the grid, which has the focus
    <div
      className={styles.row}
      role="row"
      aria-rowindex={index + 1}
      data-head={index === 0 || undefined}
      style={{ top }}
    >
      {starts.slice(left, right).map((start, at) => {
        const column = left + at;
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
            style={{ left: start, width: table.widths[column] }}
          >
            {text.slice(0, mostLetters)}
          </span>
        );
      })}
    </div>
  );
});
