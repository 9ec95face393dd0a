import type { ReactNode } from "react";
import type { Side } from "./Hint.tsx";
import type { IconName } from "./Icon.tsx";
import { opened } from "./opened.tsx";

export interface MenuRow {
  icon?: IconName;
  label: string;
  /** Runs after the menu has closed. */
  run?(): void;
  danger?: boolean;
  disabled?: boolean;
  /** A short text at the row's end. */
  hint?: string;
  /** Makes the row the opener of a submenu. */
  items?: readonly MenuItem[];
}

export type MenuItem = "divider" | MenuRow;

/** In window coordinates. */
export interface Point {
  x: number;
  y: number;
}

export interface PopMenuProps {
  at: Point;
  items: readonly MenuItem[];
  /** Runs at every dismissal, and before the chosen row's action. */
  onClose(): void;
  side?: Side;
  align?: "start" | "center" | "end";
  /** So many pixels at the right edge can't be pressed. */
  blocked?: number;
  /** Drawn above the rows. */
  head?: ReactNode;
  /** The menu's name for a screen reader. */
  label?: string;
}

/** A menu at a point, open as long as it is drawn. */
export const PopMenu = opened<PopMenuProps>(
  async () => (await import("./MenuLayer.tsx")).MenuLayer,
  "menu",
  true,
);
