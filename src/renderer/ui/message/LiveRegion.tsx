import { memo, useDeferredValue, useMemo, useState } from "react";
import { cut } from "../../../shared/read.ts";
import type { Bot } from "../../app/model/bots.ts";
import type { ChatLine } from "../../app/model/lines.ts";
import { previewOf } from "../../app/model/roles.ts";
import { localTimes } from "../../app/model/time.ts";
import { usePage } from "../kit/page.ts";
import styles from "./LiveRegion.module.css";
import { aloud } from "./markdown/aloud.ts";

/** A line, by a name that it keeps. */
interface Row {
  key: string;
  line: ChatLine;
}

/** Nobody wants to hear more at once; all of it stands in the list. */
const longest = 20_000;

function heard(line: ChatLine, bots: readonly Bot[]): string {
  if (line.role === "user") return "";
  const words = line.role === "bot" ? aloud(localTimes(cut(line.text, longest))) : previewOf(line);
  const speaker = "speaker" in line && bots.find(({ id }) => id === line.speaker);
  return words && speaker ? `${speaker.name}：${words}` : words;
}

/** What stands behind that row; the last one alone if the row has gone. */
function after(rows: readonly Row[], key: string | undefined): readonly Row[] {
  const at = rows.findLastIndex((row) => row.key === key);
  return at < 0 ? rows.slice(-1) : rows.slice(at + 1);
}

/** Reads out each answer that comes, with what it asks; the list itself would read out whatever is drawn. */
export const LiveRegion = memo(function LiveRegion({ rows }: { rows: readonly Row[] }) {
  const { bots } = usePage();
  // The eyes come first: to put a long answer into words takes as long as to draw it.
  const now = useDeferredValue(rows);
  const last = now.at(-1)?.key;
  const [told, tell] = useState({ last, before: last });
  if (told.last !== last) tell({ last, before: told.last });
  const news = useMemo(() => {
    if (told.last !== last) return "";
    return after(now, told.before)
      .map(({ line }) => heard(line, bots.get()))
      .filter(Boolean)
      .join("\n");
  }, [now, last, told, bots]);
  return (
    <p className={styles.heard} role="status">
      {news}
    </p>
  );
});
