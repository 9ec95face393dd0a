import type { ReactNode } from "react";

export interface ConfirmProps {
  title?: string;
  /** The description. */
  children?: ReactNode;
  /** The text of the button that confirms. */
  action: string;
  danger?: boolean;
  /** While the work runs, only cancelling is possible. */
  busy?: boolean;
  /** Closes nothing: stop drawing the dialog when the work is done. */
  onConfirm(): void;
  /** "取消" and Escape. */
  onCancel(): void;
}

export function Confirm({ children }: ConfirmProps) {
  return children;
}
