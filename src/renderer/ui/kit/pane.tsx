import { type ReactElement, useState, useSyncExternalStore } from "react";
import { Edge } from "./Edge.tsx";
import styles from "./pane.module.css";

interface PaneOptions {
  /** The stored width; `base` stands in for none. */
  stored?: number;
  /** Asks to store a width, or to forget it. Once per drag or key. */
  onStore(width: number | undefined): void;
  /** The sidebar's width now, by `sidebarWidth`. */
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

/** The sidebar folded to its faces. */
export const railWidth = 94;
const usualSidebar = 264;

export const sidebarWidth = ({ compact, sideWidth }: { compact: boolean; sideWidth?: number }): number =>
  compact ? railWidth : (sideWidth ?? usualSidebar);

/** What the chat beside the pane keeps. */
const chatRoom = 424;
/** So far a key moves an edge. */
export const keyStep = 16;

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

  const widest = useSyncExternalStore(onResize, () => Math.max(min, innerWidth - chatRoom - sidebar));
  const fits = useSyncExternalStore(onResize, () => innerWidth - chatRoom - sidebar >= min);
  const clamp = (width: number) => Math.min(widest, Math.max(min, width));
  const width = dragged ?? clamp(stored ?? base);

  const onKey = (key: string) => {
    const next = { ArrowLeft: width + keyStep, ArrowRight: width - keyStep, Home: widest, End: min }[key];
    if (next === undefined) return false;
    if (key === "ArrowRight" && collapseBelow > 0 && width <= min) onCollapse?.();
    else onStore(clamp(next));
    return true;
  };

  const handle = (
    <Edge
      className={styles.handle}
      label={label}
      width={width}
      least={min}
      most={widest}
      of="right"
      onDrag={(asked) => setDragged(asked === undefined ? asked : clamp(asked < collapseBelow ? min : asked))}
      onDrop={(asked) => (asked < collapseBelow ? onCollapse?.() : onStore(clamp(asked)))}
      onKey={onKey}
      onReset={() => onStore(undefined)}
    />
  );
  return { width, dragging: dragged !== undefined, fits, handle };
}
