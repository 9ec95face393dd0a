import type { ComponentProps, ReactNode } from "react";

export interface SheetProps {
  /** Every dismissal: Escape, a press outside the children. */
  onClose(): void;
  /** Takes Escape over, to step back from an inner view. */
  onEscape?(): void;
  /** The dialog's name for a screen reader. */
  label: string;
  children: ReactNode;
}

/** A modal dialog over the dimmed window, open as long as it is drawn. The children bring their frame. */
export function Sheet({ children }: SheetProps) {
  return children;
}

export interface SheetFrameProps extends ComponentProps<"div"> {
  width?: number;
}

/** The common frame of a sheet: scrolls, rises into place, and fills the lower edge of a narrow window. */
export function SheetFrame({ width, ...rest }: SheetFrameProps) {
  return <div style={{ width }} {...rest} />;
}
