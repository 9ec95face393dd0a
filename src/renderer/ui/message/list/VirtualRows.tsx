import { type ComponentType, memo, type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { type Chapter, heightOf, type Planned, type Section } from "./pieces.ts";
import type { Sight } from "./sight.ts";
import styles from "./VirtualRows.module.css";

interface Drawing<R extends Planned = Planned> {
  sight: RefObject<Sight | undefined>;
  Line: ComponentType<{ row: R }>;
}

/** All lines of a chat, drawn piece by piece. */
export const VirtualRows = memo(function VirtualRows({
  chapters,
  ...drawing
}: { chapters: readonly Chapter<Planned>[] } & Drawing) {
  return chapters.map((chapter) => <Sections key={chapter.key} chapter={chapter} {...drawing} />);
}) as <R extends Planned>(props: { chapters: readonly Chapter<R>[] } & Drawing<R>) => ReactNode;

const Sections = memo(function Sections({ chapter, ...drawing }: { chapter: Chapter<Planned> } & Drawing) {
  return (
    <div className={styles.chapter}>
      {chapter.items.map((section) => (
        <Rows key={section.key} section={section} {...drawing} />
      ))}
    </div>
  );
});

const Rows = memo(function Rows({ section, sight, Line }: { section: Section<Planned> } & Drawing) {
  const [drawn, draw] = useState(section.near);
  const element = useRef<HTMLDivElement>(null);
  useEffect(
    () => (drawn ? undefined : sight.current?.add(element.current!, () => draw(true))),
    [drawn, sight],
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: has a name only until it is drawn
    <div
      ref={element}
      className={styles.section}
      style={drawn ? undefined : { height: heightOf(section) }}
      data-part={section.key}
      data-far={section.near ? undefined : ""}
      role="group"
      // Whoever listens comes upon what is not drawn yet, and that brings it into view.
      aria-label={drawn ? undefined : `${section.items.length} 条消息`}
    >
      {drawn && section.items.map((row) => <Line key={row.key} row={row} />)}
    </div>
  );
});
