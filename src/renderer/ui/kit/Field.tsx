import type { ComponentProps } from "react";
import { classes } from "./classes.ts";
import styles from "./Field.module.css";
import { composing } from "./keyboard.ts";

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

/** A text field of several lines, as high as its text within bounds. */
export const TextArea = ({ className, ...rest }: ComponentProps<"textarea">) => (
  <textarea
    className={classes(styles.field, styles.area, className)}
    autoComplete="off"
    spellCheck={false}
    {...rest}
  />
);
