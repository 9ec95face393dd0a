import { memo, useState } from "react";
import { cut } from "../../../shared/read.ts";
import { localTimes } from "../../app/model/time.ts";
import { aloud } from "../message/markdown/aloud.ts";
import styles from "./List.module.css";
import type { Row } from "./rows.ts";

/** Nobody wants to hear more at once; all of it stands in the list. */
const longest = 20_000;

/** Reads out each answer that comes; the list itself would read out whatever is drawn. */
export const LiveRegion = memo(function LiveRegion({ last }: { last?: Row }) {
  const [first] = useState(last?.key);
  const answer =
    last?.line.role === "bot" && last.key !== first ? aloud(localTimes(cut(last.line.text, longest))) : "";
  return (
    <p className={styles.heard} role="status">
      {answer}
    </p>
  );
});
