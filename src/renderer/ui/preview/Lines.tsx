import { useEffect, useMemo, useRef, useState } from "react";
import styles from "./Lines.module.css";

const perPart = 200;
const lineHeight = 20;

/** A text with the numbers of its lines. */
export function Lines({ text }: { text: string }) {
  const parts = useMemo(() => {
    const lines = text.replace(/\r?\n$/, "").split(/\r?\n/);
    return Array.from({ length: Math.ceil(lines.length / perPart) }, (_, index) =>
      lines.slice(index * perPart, (index + 1) * perPart),
    );
  }, [text]);
  return (
    <div className={styles.lines} style={{ "--digits": String(parts.length * perPart).length } as object}>
      {parts.map((lines, index) => (
        <Part key={index} lines={lines} before={index * perPart} />
      ))}
    </div>
  );
}

/** All of a long text can be selected; its numbers are drawn once a part comes near. */
function Part({ lines, before }: { lines: readonly string[]; before: number }) {
  const place = useRef<HTMLDivElement>(null);
  const [near, setNear] = useState(before === 0);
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
          {line || "\n"}
        </div>
      ))}
    </div>
  ) : (
    <div ref={place} className={styles.far} style={{ height: lines.length * lineHeight }}>
      {lines.join("\n")}
    </div>
  );
}
