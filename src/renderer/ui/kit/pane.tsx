import type { ReactElement } from "react";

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
  /** Goes at the pane's left edge; the pane is positioned. */
  handle: ReactElement;
}

/** The width of a pane at the right edge of the window, and the handle that changes it. */
export function usePaneResize({ base }: PaneOptions): Pane {
  return { width: base, dragging: false, handle: <div /> };
}
