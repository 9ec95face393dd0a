import type { ReactNode } from "react";

export { Select as Choice } from "./Select.tsx";
export { Switch } from "./Switch.tsx";
export { ago, when } from "./times.ts";

export interface GroupProps {
  title?: string;
  note?: ReactNode;
  /** The section that settings links lead to. */
  id?: string;
  /** The rows. */
  children: ReactNode;
}

export function Group({ id, children }: GroupProps) {
  return <section data-section={id}>{children}</section>;
}

export interface RowProps {
  title: ReactNode;
  note?: ReactNode;
  tone?: "danger" | "warning";
  /** The control at the end. */
  children?: ReactNode;
}

export function Row({ title }: RowProps) {
  return title;
}

export interface LoadingGroupProps {
  title?: string;
  rows?: number;
}

export function LoadingGroup({ title }: LoadingGroupProps) {
  return <Group title={title}>{null}</Group>;
}
