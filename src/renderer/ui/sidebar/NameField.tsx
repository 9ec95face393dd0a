import { type KeyboardEvent, useRef } from "react";
import { flushSync } from "react-dom";
import { composing } from "../kit/keyboard.ts";
import { useWords } from "../kit/words.ts";
import styles from "./NameField.module.css";

interface NameFieldProps {
  /** What bears the name. */
  id: string;
  name: string;
  maxLength: number;
  label: string;
  /** What the field held at Enter or when it was left; nothing after Escape. */
  onDone(name?: string): void;
}

/** A name that is changed where it stands, also where another device moves that meanwhile. */
export function NameField({ id, name, maxLength, label, onDone }: NameFieldProps) {
  const [text, write, forget] = useWords(`${label} ${id}`, name);
  const done = useRef(false);
  // A field that goes away is left as well.
  const finish = (text?: string) => {
    if (done.current) return;
    done.current = true;
    forget();
    onDone(text);
  };
  /** The keys leave the focus on what the field stood in for. */
  const finishByKey = (event: KeyboardEvent<HTMLElement>, text?: string) => {
    event.preventDefault();
    const place = event.currentTarget.closest<HTMLElement>("[data-flip]")?.dataset.flip ?? "";
    flushSync(() => finish(text));
    const entry = document.querySelector<HTMLElement>(`[data-flip="${CSS.escape(place)}"]`);
    (entry?.querySelector("button") ?? entry)?.focus();
  };
  return (
    <input
      className={styles.field}
      value={text}
      onChange={(event) => write(event.currentTarget.value)}
      maxLength={maxLength}
      aria-label={label}
      autoComplete="off"
      spellCheck={false}
      // biome-ignore lint/a11y/noAutofocus: the person asked for this field
      autoFocus
      onFocus={(event) => text === name && event.currentTarget.select()}
      onBlur={(event) => finish(event.currentTarget.value)}
      onClick={(event) => event.stopPropagation()}
      onContextMenu={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (composing(event)) return;
        if (event.key === "Enter") finishByKey(event, event.currentTarget.value);
        if (event.key === "Escape") finishByKey(event);
      }}
    />
  );
}
