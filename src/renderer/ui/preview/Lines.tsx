/*
 * Draws a long text in parts, so that only those near the view cost an element for each line. A
 * part that is far away is one block of plain text with the height of its lines, which keeps the
 * scroll length.
 */
import { useMemo, useRef } from "react";
import { useNear } from "../kit/near.ts";
import styles from "./Lines.module.css";
import { lineHeight, type Part, partsOf, piecesOf } from "./parts.ts";

/** A text with the numbers of its lines. */
export function Lines({ text }: { text: string }) {
  const parts = useMemo(() => partsOf(text), [text]);
  // The last line number sets the width for all: 400 lines before and 35 in the last part make
  // 435, three digits.
  const last = parts.at(-1)!;
  return (
    <div
      className={styles.lines}
      style={{ "--digits": String(last.before + last.lines.length).length } as object}
    >
      {parts.map((part) => (
        <Lazy key={part.before} part={part} />
      ))}
    </div>
  );
}

/** All of a long text can be selected; its numbers are drawn once a part comes near. */
function Lazy({ part: { lines, before, endless } }: { part: Part }) {
  const place = useRef<HTMLDivElement>(null);
  // The first part and endless ones don't wait to come near.
  const near = useNear(place, before === 0 || endless);
  return near ? (
    <div style={{ counterReset: `line ${before}` }}>
      {lines.map((line, index) => (
        <div key={index} className={styles.line}>
          {endless
            ? piecesOf(line).map((piece, at) => (
                <span key={at} className={styles.piece}>
                  {piece}
                </span>
              ))
            : line || "\n"}
        </div>
      ))}
    </div>
  ) : (
    <div ref={place} className={styles.far} style={{ height: lines.length * lineHeight }}>
      {lines.join("\n")}
    </div>
  );
}
