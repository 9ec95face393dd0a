import type { ReactNode } from "react";
import type { IconName } from "./Icon.tsx";

export interface EmptyProps {
  icon?: IconName;
  title: string;
  note?: ReactNode;
  /** What to do about it, usually one button. */
  children?: ReactNode;
}

/** What stands where there is nothing yet, nothing found, or nothing to be had. */
export function Empty({ title }: EmptyProps) {
  return title;
}
