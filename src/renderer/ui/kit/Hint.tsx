import type { ReactElement } from "react";

export interface HintProps {
  label: string;
  /** The trigger: one element that passes its properties and its ref on to a real one. */
  children: ReactElement;
  side?: "top" | "right" | "bottom" | "left";
}

/** A tooltip. */
export function Hint({ children }: HintProps) {
  return children;
}
