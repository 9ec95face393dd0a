import { type KeyboardEvent, type PointerEvent, useRef, useState } from "react";

interface EdgeProps {
  className?: string;
  /** The handle's name for a screen reader. */
  label: string;
  /** The width of what it changes, and how narrow and wide that can be. */
  width: number;
  least: number;
  most: number;
  /** The side on which that lies: a drag away from it makes it wider. */
  of: "left" | "right";
  /** The width that a drag asks for, at its first press too; nothing once it is over or called off. */
  onDrag(width: number | undefined): void;
  /** The width at which a drag has ended. */
  onDrop(width: number): void;
  /** False for a key that means nothing here. */
  onKey(key: string): boolean;
  onReset(): void;
}

/** The edge between two parts of the window, moved by the pointer or the keys. */
export function Edge({ className, label, width, least, most, of, ...on }: EdgeProps) {
  const start = useRef({ x: 0, width: 0 });
  const [held, hold] = useState(false);
  const asked = ({ clientX }: PointerEvent) => {
    const { x, width } = start.current;
    return of === "left" ? width + clientX - x : width - clientX + x;
  };
  const end = () => {
    hold(false);
    on.onDrag(undefined);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    if (on.onKey(event.key)) event.preventDefault();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that moves is no line between paragraphs
    <div
      className={className}
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={least}
      aria-valuemax={Math.round(most)}
      aria-valuenow={Math.round(width)}
      title="拖动调整宽度，双击恢复默认"
      tabIndex={0}
      data-dragging={held ? "" : undefined}
      onKeyDown={onKeyDown}
      onDoubleClick={on.onReset}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = { x: event.clientX, width };
        hold(true);
        on.onDrag(width);
      }}
      onPointerMove={(event) => {
        if (held) on.onDrag(asked(event));
      }}
      onPointerUp={(event) => {
        if (!held) return;
        end();
        if (event.clientX !== start.current.x) on.onDrop(asked(event));
      }}
      onPointerCancel={end}
    />
  );
}
