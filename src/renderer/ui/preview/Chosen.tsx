import { memo, useLayoutEffect, useMemo, useState } from "react";
import { systemKeys } from "../kit/keyboard.ts";
import { type Corners, cornersOf, type Range, referenceOf, sizeOf, sumUp } from "./cells.ts";
import type { Table } from "./columns.ts";
import { inSteps } from "./in-steps.ts";
import styles from "./Sheet.module.css";

/** More letters than fit into the strip: a cell may hold a whole book. */
const mostLetters = 1000;

/** What is chosen, or how one chooses. */
export const Chosen = memo(function Chosen({ table, range }: { table: Table; range?: Range }) {
  const corners = useMemo(() => range && cornersOf(range), [range]);
  const single = corners?.top === corners?.bottom && corners?.left === corners?.right;
  const sum = useSum(table, single ? undefined : corners);
  const empty = table.count === 0 && table.expected === undefined;
  if (!corners)
    return (
      <span className={styles.said}>
        {empty
          ? "这张表是空的。"
          : systemKeys("点格子选中，方向键移动，按住 Shift 扩大选区，⌘A 全选，⌘C 复制。")}
      </span>
    );
  const { top, left } = corners;
  return (
    <>
      <b>{referenceOf(corners)}</b>
      <span className={styles.said}>
        {single ? table.row(top, left + 1)[left]?.slice(0, mostLetters) : sizeOf(corners) + sum}
      </span>
    </>
  );
});

/** What a range adds up to, as soon as that is known. */
function useSum(table: Table, corners: Corners | undefined): string {
  const [known, setKnown] = useState<{ of: Corners; sum: string }>();
  useLayoutEffect(() => {
    if (!corners) return;
    return inSteps(sumUp(table, corners), (sum) => setKnown({ of: corners, sum }));
  }, [table, corners]);
  return corners && known?.of === corners ? known.sum : "";
}
