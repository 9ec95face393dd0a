import { type ReactNode, useRef } from "react";
import { useNear } from "../kit/near.ts";

interface LongRowsProps<T> {
  rows: readonly T[];
  /** About how high a row is. */
  height(row: T): number;
  children(row: T): ReactNode;
}

const atOnce = 50;

/** Rows of which there may be thousands: they are drawn as they come near. */
export function LongRows<T>({ rows, ...rest }: LongRowsProps<T>) {
  const parts = Array.from({ length: Math.ceil(rows.length / atOnce) }, (_, part) =>
    rows.slice(part * atOnce, (part + 1) * atOnce),
  );
  return parts.map((part, index) => <Part key={index} first={index === 0} rows={part} {...rest} />);
}

function Part<T>({ rows, first, height, children }: LongRowsProps<T> & { first: boolean }) {
  const place = useRef<HTMLDivElement>(null);
  const near = useNear(place, first);
  if (near) return rows.map(children);
  return <div ref={place} style={{ height: rows.reduce((sum, row) => sum + height(row), 0) }} />;
}
