import type { MouseEvent } from "react";
import { Blocks } from "./Blocks.tsx";
import type { Block, References } from "./blocks.ts";
import styles from "./Notes.module.css";

const within = (event: MouseEvent, mark: string) =>
  event.currentTarget.closest("[data-notes]")?.querySelector<HTMLElement>(mark);

function goTo(element?: HTMLElement | null): void {
  element?.scrollIntoView({ block: "nearest", behavior: "smooth" });
  element?.focus({ preventScroll: true });
}

/** The sign of a footnote, on the line of the word before it; it leads there. */
export const NoteMark = ({ number }: { number: number }) => (
  <sup className={styles.mark} data-copy={`[${number}]`}>
    <span aria-hidden="true">{`\u2060${number}`}</span>
    <button
      type="button"
      aria-label={`脚注 ${number}`}
      onClick={(event) => goTo(within(event, `[data-note="${number}"]`))}
    />
  </sup>
);

/** What the footnotes say, at the end of the text. */
export function Notes({ notes, references }: { notes: readonly Block[][]; references: References }) {
  return (
    <ol className={styles.notes} aria-label="脚注">
      {notes.map(
        (blocks, index) =>
          blocks.length > 0 && (
            <li
              key={index}
              // With a `value` on each, browsers take seconds for thousands of them.
              style={{ counterSet: `list-item ${index + 1}` }}
              data-note={index + 1}
              data-number={index + 1}
              tabIndex={-1}
            >
              <Blocks blocks={blocks} references={references} />
            </li>
          ),
      )}
    </ol>
  );
}
