import { useState } from "react";
import { useLocalTimes } from "../kit/today.ts";
import { Blocks } from "./markdown/Blocks.tsx";
import { type Block, createReader, type References } from "./markdown/blocks.ts";
import { directionOf } from "./markdown/direction.ts";
import styles from "./markdown/Markdown.module.css";
import { Notes } from "./markdown/Notes.tsx";

export interface MarkdownProps {
  text: string;
  className?: string;
}

/** A Markdown text as Bots write it. A text that goes on where the last one ended costs what was added. */
export function Markdown({ text, className }: MarkdownProps) {
  const [read] = useState(createReader);
  return (
    <div className={className} data-notes>
      <MarkdownText {...read(useLocalTimes(text))} />
    </div>
  );
}

export interface MarkdownTextProps {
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
