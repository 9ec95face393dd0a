import type { ReactNode } from "react";
import { Sheet, SheetFrame } from "./Sheet.tsx";

export interface OpeningProps {
  onClose(): void;
  children: ReactNode;
}

/** The sheet in which a screen is awaited. */
export const Opening = ({ onClose, children }: OpeningProps) => (
  <Sheet label="正在打开" onClose={onClose}>
    <SheetFrame width={420}>{children}</SheetFrame>
  </Sheet>
);
