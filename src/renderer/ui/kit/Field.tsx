import { type ComponentProps, type InputHTMLAttributes, type KeyboardEvent, useState } from "react";
import { classes } from "./classes.ts";
import styles from "./Field.module.css";
import { composing } from "./keyboard.ts";

export interface FieldProps extends ComponentProps<"input"> {
  /** Runs on Enter, never while an input method composes. */
  onEnter?(): void;
  /** The same for Escape, which nothing around the field hears then. */
  onEscape?(): void;
  invalid?: boolean;
}

type Holding<E> = Pick<
  InputHTMLAttributes<E>,
  "disabled" | "readOnly" | "aria-disabled" | "onFocus" | "onBlur"
>;

/** Nobody takes a field from under the hands of whoever writes in it: that one is only read until they leave it. */
export function useHeld<E>({ disabled, readOnly, onFocus, onBlur }: Holding<E>): Holding<E> {
  const [held, hold] = useState(false);
  return {
    disabled: disabled && !held,
    readOnly: readOnly || disabled,
    "aria-disabled": (disabled && held) || undefined,
    onFocus(event) {
      hold(true);
      onFocus?.(event);
    },
    onBlur(event) {
      hold(false);
      onBlur?.(event);
    },
  };
}

/** For what is there only as long as it can be filled in: whether somebody still writes in one of its fields. */
export function useWritten(): [written: boolean, writing: { onFocus(): void; onBlur(): void }] {
  const [written, set] = useState(false);
  return [written, { onFocus: () => set(true), onBlur: () => set(false) }];
}

/** A one-line text field. */
export function Field({ onEnter, onEscape, invalid, className, onKeyDown, ...rest }: FieldProps) {
  const held = useHeld(rest);
  return (
    <input
      className={classes(styles.field, className)}
      aria-invalid={invalid || undefined}
      autoComplete="off"
      spellCheck={false}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        const run = event.key === "Enter" ? onEnter : event.key === "Escape" ? onEscape : undefined;
        if (event.defaultPrevented || composing(event) || !run) return;
        event.preventDefault();
        if (event.key === "Escape") event.stopPropagation();
        run();
      }}
      {...rest}
      {...held}
      // Nobody sees which letters of a hidden text are missing.
      readOnly={rest.type === "password" ? rest.readOnly : held.readOnly}
    />
  );
}

/** A text field of several lines, as high as its text within bounds. */
export function TextArea({ className, ...rest }: ComponentProps<"textarea">) {
  const held = useHeld(rest);
  return (
    <textarea
      className={classes(styles.field, styles.area, className)}
      autoComplete="off"
      spellCheck={false}
      {...rest}
      {...held}
    />
  );
}

/** A hidden text that was refused stands there chosen: nobody can see that they write on behind it. */
export function chooseHidden(form: Element): void {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement && field.type === "password" && form.contains(field)) field.select();
}

/** For all fields of a form: Enter leads to the next empty one behind this, and from the last does what it always does. */
export function toNextEmpty(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = event;
  if (key !== "Enter" || event.defaultPrevented || composing(event) || !(target instanceof HTMLInputElement))
    return;
  const fields = [...currentTarget.querySelectorAll<HTMLInputElement>(`input.${styles.field}:enabled`)];
  const next = fields.slice(fields.indexOf(target) + 1).find((field) => field.value.trim() === "");
  if (!next || !fields.includes(target)) return;
  event.preventDefault();
  next.focus();
}
