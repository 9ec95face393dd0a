import {
  type ComponentProps,
  type HTMLAttributes,
  type InputHTMLAttributes,
  type KeyboardEvent,
  useRef,
  useState,
} from "react";
import { classes } from "./classes.ts";
import styles from "./Field.module.css";
import { composing } from "./keyboard.ts";

/** What can't be done now is said by the button. A field is only read once all is over, or until it is known what stands there. */
type Always<Props> = Omit<Props, "disabled">;

interface FieldProps extends Always<ComponentProps<"input">> {
  /** Runs on Enter, never while an input method composes. */
  onEnter?(): void;
  /** The same for Escape, which nothing around the field hears then. */
  onEscape?(): void;
}

type Holding<E> = Pick<InputHTMLAttributes<E>, "readOnly" | "onFocus" | "onBlur">;

/** Nobody takes a field from under the hands of whoever writes in it: that one takes all until they leave it. */
function useHeld<E>({ readOnly, onFocus, onBlur }: Holding<E>): Holding<E> {
  const [held, hold] = useState(false);
  return {
    readOnly: readOnly && !held,
    onFocus(event) {
      hold(!readOnly);
      onFocus?.(event);
    },
    onBlur(event) {
      hold(false);
      onBlur?.(event);
    },
  };
}

/**
 * For what can be filled in for a while only: whether somebody still writes there. The handlers belong on what holds
 * its fields, so that the way from one to the next is no end.
 */
export function useWritten(): [
  written: boolean,
  writing: Pick<HTMLAttributes<Element>, "onFocus" | "onBlur">,
] {
  const [written, set] = useState(false);
  return [
    written,
    {
      onFocus: ({ target }) => target.matches(":is(input, textarea):read-write") && set(true),
      onBlur: ({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || set(false),
    },
  ];
}

/** A one-line text field. */
export function Field({ onEnter, onEscape, className, onKeyDown, ...rest }: FieldProps) {
  /** A hidden text that one finds again may have been refused meanwhile. */
  const found = useRef(rest.type === "password" && Boolean(rest.value));
  const held = useHeld({
    ...rest,
    onFocus(event) {
      if (refused.delete(event.target) || found.current) event.target.select();
      found.current = false;
      rest.onFocus?.(event);
    },
  });
  return (
    <input
      className={classes(styles.field, className)}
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
    />
  );
}

/** A text field of several lines, as high as its text within bounds. */
export function TextArea({ className, ...rest }: Always<ComponentProps<"textarea">>) {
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

/** Hidden texts that were refused, in fields that one has left. */
const refused = new WeakSet<Element>();

/** A hidden text that was refused stands there chosen, or does when one comes back: nobody sees that they write on behind it. */
export function chooseHidden(form: Element): void {
  for (const field of form.querySelectorAll<HTMLInputElement>("input[type=password]"))
    if (field === document.activeElement) field.select();
    else refused.add(field);
}

/** For all fields of a form: Enter leads to the next empty one behind this, and from the last does what it always does. */
export function toNextEmpty(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = event;
  if (key !== "Enter" || event.defaultPrevented || composing(event) || !(target instanceof HTMLInputElement))
    return;
  const fields = [
    ...currentTarget.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(`.${styles.field}:read-write`),
  ];
  const next = fields.slice(fields.indexOf(target) + 1).find((field) => field.value.trim() === "");
  if (!next || !fields.includes(target)) return;
  event.preventDefault();
  next.focus();
}
