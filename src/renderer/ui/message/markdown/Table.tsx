import { memo } from "react";
import type { References } from "./blocks.ts";
import type { Align } from "./cells.ts";
import { directionOf } from "./direction.ts";
import { fadeEdges } from "./edges.ts";
import { drawText } from "./Inline.tsx";
import styles from "./Table.module.css";

interface TableProps {
  aligns: readonly Align[];
  /** The head first. */
  rows: readonly string[][];
  references: References;
  /** What is known of each column: "numeric", "short" or both. */
  marks?: readonly string[];
}

const noMarks: readonly string[] = [];

/** A table that scrolls sideways where it is wider than its place. */
export function Table({ aligns, rows, references, marks = noMarks }: TableProps) {
  const [head = [], ...body] = rows;
  const shared = {
    columns: rows.reduce((most, cells) => Math.max(most, cells.length), aligns.length),
    aligns: aligns.join(),
    marks: marks.join(),
    references,
  };
  return (
    <div className={styles.scroll} ref={fadeEdges} data-scrolls data-table>
      <table className={styles.table} dir={directionOf([{ kind: "table", aligns, rows }])}>
        <thead>
          <Row cells={head} head {...shared} />
        </thead>
        <tbody>
          {body.map((cells, index) => (
            <Row key={index} cells={cells} {...shared} />
          ))}
        </tbody>
      </table>
    </div>
  );
}

interface RowProps {
  cells: readonly string[];
  head?: boolean;
  columns: number;
  /** Joined, so that a row stays as it is while they do. */
  aligns: string;
  marks: string;
  references: References;
}

const Row = memo(function Row({ cells, head, columns, aligns, marks, references }: RowProps) {
  const Cell = head ? "th" : "td";
  const align = aligns.split(",");
  const mark = marks.split(",");
  return (
    <tr>
      {cells.map((cell, index) => (
        <Cell key={index} align={(align[index] || undefined) as Align} data-column={mark[index] || undefined}>
          {drawText(cell, references)}
        </Cell>
      ))}
      {cells.length < columns && <Cell colSpan={columns - cells.length} />}
    </tr>
  );
});
