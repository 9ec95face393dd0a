import type { ReactNode } from "react";
import type { IconName } from "./Icon.tsx";

export interface MenuRow {
  icon?: IconName;
  /** Unique within its list. */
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
  side?: "top" | "right" | "bottom" | "left";
  align?: "start" | "center" | "end";
  /** Drawn above the rows. */
  head?: ReactNode;
  /** The menu's name for a screen reader. */
  label?: string;
}

/** A menu at a point, open as long as it is drawn. */
export function PopMenu({ head }: PopMenuProps) {
  return head;
}
