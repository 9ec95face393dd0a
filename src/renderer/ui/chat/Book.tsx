/*
 * Draws a chat as chapters, sections and rows, and puts off the rows of sections that start out
 * far away. Such a section is an empty box of the height heightOf gives until sight calls back;
 * then it draws its rows and stays drawn. The memo on each level spares unchanged parts, as long
 * as their objects stay the same.
 */
import { memo, type RefObject, useEffect, useRef, useState } from "react";
import styles from "./Book.module.css";
import { Line } from "./Line.tsx";
import { type Chapter, heightOf, type Section } from "./pieces.ts";
import type { Sight } from "./sight.ts";

type Sighted = { sight: RefObject<Sight | undefined> };

/** All lines of a chat, drawn piece by piece. */
export const Book = memo(function Book({ chapters, sight }: { chapters: readonly Chapter[] } & Sighted) {
  return chapters.map((chapter) => <Sections key={chapter.key} chapter={chapter} sight={sight} />);
});

const Sections = memo(function Sections({ chapter, sight }: { chapter: Chapter } & Sighted) {
  return (
    <div className={styles.chapter}>
      {chapter.items.map((section) => (
        <Rows key={section.key} section={section} sight={sight} />
      ))}
    </div>
  );
});

const Rows = memo(function Rows({ section, sight }: { section: Section } & Sighted) {
  // Takes near on mount alone: a later change of it neither draws nor empties the section.
  const [drawn, draw] = useState(section.near);
  const element = useRef<HTMLDivElement>(null);
  useEffect(
    () => (drawn ? undefined : sight.current?.add(element.current!, () => draw(true))),
    [drawn, sight],
  );
  return (
    <div
      ref={element}
      className={styles.section}
      style={drawn ? undefined : { height: heightOf(section) }}
      data-part={section.key}
      data-far={section.near ? undefined : ""}
    >
      {drawn && section.items.map((row) => <Line key={row.key} row={row} />)}
    </div>
  );
});
