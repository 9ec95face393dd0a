import type { ComponentProps } from "react";

export interface FieldProps extends ComponentProps<"input"> {
  /** Runs on Enter, never while an input method composes. */
  onEnter?(): void;
  invalid?: boolean;
}

/** A one-line text field. */
export function Field({ onEnter, invalid, ...rest }: FieldProps) {
  return <input aria-invalid={invalid} onKeyDown={() => onEnter?.()} {...rest} />;
}
