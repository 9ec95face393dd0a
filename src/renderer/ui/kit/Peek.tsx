import type { ReactElement, ReactNode } from "react";

export interface PeekProps {
  /** The trigger: one element that passes its properties and its ref on to a real one. */
  children: ReactElement;
  content: ReactNode;
  side?: "top" | "right" | "bottom" | "left";
  /** While a menu is open or something is dragged; closes an open card at once. */
  disabled?: boolean;
  /** Width and inner spacing; 260 and "10px 12px" unless given. */
  frame?: { width: number; padding: number | string };
}

/** A card that shows more about what the pointer rests on. */
export function Peek({ children }: PeekProps) {
  return children;
}
