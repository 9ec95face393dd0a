import { useState } from "react";
import { localTimes } from "../../app/model/time.ts";
import { classes } from "../kit/classes.ts";
import { Blocks } from "./markdown/Blocks.tsx";
import { createReader } from "./markdown/blocks.ts";
import styles from "./markdown/Markdown.module.css";
import { Notes } from "./markdown/Notes.tsx";

export interface MarkdownProps {
  text: string;
  className?: string;
  /** The text is still being written: marks that are open count as closed. */
  live?: boolean;
}

/** A Markdown text as Bots write it. A text that goes on where the last one ended costs what was added. */
export function Markdown({ text, className, live }: MarkdownProps) {
  const [read] = useState(createReader);
  const { blocks, references, notes } = read(localTimes(text), live);
  return (
    <div className={classes(styles.markdown, className)} dir="auto" data-markdown>
      <Blocks blocks={blocks} references={references} />
      {notes.some((note) => note.length > 0) && <Notes notes={notes} references={references} />}
    </div>
  );
}
