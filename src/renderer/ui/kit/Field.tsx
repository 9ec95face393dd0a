import type { ComponentProps } from "react";
import { classes } from "./classes.ts";
import styles from "./Field.module.css";
import { composing } from "./keys.ts";

export interface FieldProps extends ComponentProps<"input"> {
  /** Runs on Enter, never while an input method composes. */
  onEnter?(): void;
  invalid?: boolean;
}

/** A one-line text field. */
export function Field({ onEnter, invalid, className, onKeyDown, ...rest }: FieldProps) {
  return (
    <input
      className={classes(styles.field, className)}
      aria-invalid={invalid || undefined}
      autoComplete="off"
      spellCheck={false}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.key !== "Enter" || event.defaultPrevented || composing(event) || !onEnter) return;
        event.preventDefault();
        onEnter();
      }}
      {...rest}
    />
  );
}
