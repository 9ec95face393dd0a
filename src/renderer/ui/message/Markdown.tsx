import { useEffect, useState } from "react";
import { useLocalTimes } from "../kit/today.ts";
import { Blocks } from "./markdown/Blocks.tsx";
import { type Block, createReader, type References } from "./markdown/blocks.ts";
import { directionOf } from "./markdown/direction.ts";
import styles from "./markdown/Markdown.module.css";
import { Notes } from "./markdown/Notes.tsx";

interface MarkdownProps {
  text: string;
  className?: string;
  /** A long text is drawn in steps, between which the page goes on. */
  gradual?: boolean;
}

/** So many blocks are one step. */
const step = 250;

/** A Markdown text as Bots write it. A text that goes on where the last one ended costs what was added. */
export function Markdown({ text, className, gradual = false }: MarkdownProps) {
  const [read] = useState(createReader);
  const whole = read(useLocalTimes(text));
  const { blocks } = whole;
  const [drawn, setDrawn] = useState(gradual ? step : Number.POSITIVE_INFINITY);
  const more = drawn < blocks.length;
  useEffect(() => {
    if (!more) return;
    const timer = setTimeout(() => setDrawn(drawn + step));
    return () => clearTimeout(timer);
  }, [more, drawn]);
  return (
    <div className={className} data-notes>
      <MarkdownText {...whole} {...(more && { blocks: blocks.slice(0, drawn), notes: [] })} />
    </div>
  );
}

interface MarkdownTextProps {
  blocks: readonly Block[];
  references: References;
  /** What the footnotes say. */
  notes: readonly Block[][];
}

/** A text that has been read. What its signs of footnotes lead to is looked for in the `data-notes` around it. */
export const MarkdownText = ({ blocks, references, notes }: MarkdownTextProps) => (
  <div className={styles.markdown} data-long={blocks.length > 200 || undefined} dir={directionOf(blocks)}>
    <Blocks blocks={blocks} references={references} />
    {notes.some((note) => note.length > 0) && <Notes notes={notes} references={references} />}
  </div>
);
