import { useEffect, useMemo, useRef, useState } from "react";
import styles from "./Lines.module.css";
import { lineHeight, type Part, partsOf, piecesOf } from "./parts.ts";

/** A text with the numbers of its lines. */
export function Lines({ text }: { text: string }) {
  const parts = useMemo(() => partsOf(text), [text]);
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
  const [near, setNear] = useState(before === 0 || endless);
  useEffect(() => {
    if (near || !place.current) return;
    const observer = new IntersectionObserver((seen) => setNear(seen.some((one) => one.isIntersecting)), {
      rootMargin: "1200px",
    });
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [near]);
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
