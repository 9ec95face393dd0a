import { useDroppable } from "@dnd-kit/core";
import { useSortable } from "@dnd-kit/sortable";
import { type ComponentProps, type ReactNode, useLayoutEffect, useMemo } from "react";
import { entryKey, zoneKey } from "./drag.ts";
import styles from "./Sortable.module.css";

interface SortableProps {
  /** The entry's id. */
  id: string;
  zone: string;
  disabled?: boolean;
  children: ReactNode;
}

/** Lets an entry be dragged, and make room for another. */
export function Sortable({ id, zone, disabled, children }: SortableProps) {
  const data = useMemo(() => ({ zone }), [zone]);
  const { setNodeRef, listeners, transform, transition, isDragging, isOver, activeIndex } = useSortable({
    id: entryKey(id),
    data,
    disabled: { draggable: disabled },
  });
  return (
    <div
      ref={setNodeRef}
      className={styles.entry}
      style={{
        transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined,
        transition,
      }}
      data-entry={id}
      data-zone={zone}
      data-dragging={isDragging || undefined}
      // Within its own list an entry makes room; a guest lands before the entry under the pointer.
      data-before={(isOver && activeIndex < 0) || undefined}
      {...listeners}
    >
      {children}
    </div>
  );
}

/** Stands where an entry was while it is tried out among the pins. */
export const Ghost = ({ children }: { children: ReactNode }): ReactNode => (
  <div className={styles.entry} data-dragging inert>
    {children}
  </div>
);

interface ZoneProps extends ComponentProps<"section"> {
  /** Its zone name. */
  id: string;
  /** The drop would land here. */
  lit: boolean;
  /** While something is dragged the zone does not shrink: what stands below would slip from under the pointer. */
  steady?: boolean;
}

export function Zone({ id, lit, steady = false, className, ...rest }: ZoneProps) {
  const data = useMemo(() => ({ zone: id }), [id]);
  const { setNodeRef, node } = useDroppable({ id: zoneKey(id), data });
  useLayoutEffect(() => {
    const box = node.current;
    if (box) box.style.minHeight = steady ? `${box.offsetHeight}px` : "";
  });
  return <section ref={setNodeRef} className={className} data-drop={lit || undefined} {...rest} />;
}
