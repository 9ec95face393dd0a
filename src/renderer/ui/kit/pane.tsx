import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactElement,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import styles from "./pane.module.css";

export interface PaneOptions {
  /** The stored width; `base` stands in for none. */
  stored?: number;
  /** Asks to store a width, or to forget it. Once per drag or key. */
  onStore(width: number | undefined): void;
  /** The sidebar's width now. */
  sidebar: number;
  base: number;
  min: number;
  /** A drag that ends below this closes the pane. */
  collapseBelow?: number;
  onCollapse?(): void;
  /** The handle's name for a screen reader. */
  label: string;
}

export interface Pane {
  width: number;
  dragging: boolean;
  /** The chat beside it keeps its room. */
  fits: boolean;
  /** Goes at the pane's left edge; the pane is positioned. */
  handle: ReactElement;
}

/** What the chat beside the pane keeps. */
const chatRoom = 424;
const keyStep = 16;

const onResize = (listener: () => void) => {
  addEventListener("resize", listener);
  return () => removeEventListener("resize", listener);
};

/** The width of a pane at the right edge of the window, and the handle that changes it. */
export function usePaneResize(options: PaneOptions): Pane {
  const {
    stored,
    onStore,
    sidebar,
    base,
    min,
    collapseBelow = Number.NEGATIVE_INFINITY,
    onCollapse,
    label,
  } = options;
  const [dragged, setDragged] = useState<number>();
  const start = useRef({ x: 0, width: 0 });

  const widest = useSyncExternalStore(onResize, () => Math.max(min, innerWidth - chatRoom - sidebar));
  const fits = useSyncExternalStore(onResize, () => innerWidth - chatRoom - sidebar >= min);
  const clamp = (width: number) => Math.min(widest, Math.max(min, width));
  const width = dragged ?? clamp(stored ?? base);
  const raw = (event: PointerEvent) => start.current.width - (event.clientX - start.current.x);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const next = { ArrowLeft: width + keyStep, ArrowRight: width - keyStep, Home: widest, End: min }[
      event.key
    ];
    if (next === undefined) return;
    event.preventDefault();
    if (event.key === "ArrowRight" && collapseBelow > 0 && width <= min) onCollapse?.();
    else onStore(clamp(next));
  };

  const handle = (
    // biome-ignore lint/a11y/useSemanticElements: a separator that moves is no line between paragraphs
    <div
      className={styles.handle}
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={Math.round(widest)}
      aria-valuenow={Math.round(width)}
      title="拖动调整宽度，双击恢复默认"
      tabIndex={0}
      data-dragging={dragged === undefined ? undefined : ""}
      onKeyDown={onKeyDown}
      onDoubleClick={() => onStore(undefined)}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = { x: event.clientX, width };
        setDragged(width);
      }}
      onPointerMove={(event) => {
        if (dragged !== undefined) setDragged(raw(event) < collapseBelow ? min : clamp(raw(event)));
      }}
      onPointerUp={(event) => {
        if (dragged === undefined) return;
        setDragged(undefined);
        if (event.clientX === start.current.x) return;
        if (raw(event) < collapseBelow) onCollapse?.();
        else onStore(clamp(raw(event)));
      }}
      onPointerCancel={() => setDragged(undefined)}
    />
  );
  return { width, dragging: dragged !== undefined, fits, handle };
}
