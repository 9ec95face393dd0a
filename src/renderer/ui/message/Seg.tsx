import type { ReactNode } from "react";

export interface SegProps {
  children: ReactNode;
  /** The tray beside the part; asked for when it is to be seen. */
  tools?(): ReactNode;
  /** Sits on the part's corner. */
  badge?: ReactNode;
  side?: "bot" | "user";
}

/** One part of a message. */
export function Seg({ children, badge }: SegProps) {
  return (
    <div>
      {children}
      {badge}
    </div>
  );
}
