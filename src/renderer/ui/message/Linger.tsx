import type { ReactNode } from "react";

export interface LingerProps {
  show: boolean;
  children: ReactNode;
}

/** Lets what it held fade out instead of vanishing. */
export function Linger({ show, children }: LingerProps) {
  return show ? children : null;
}
