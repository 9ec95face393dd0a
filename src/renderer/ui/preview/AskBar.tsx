import type { ReactNode } from "react";
import { IconButton } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { composing } from "../kit/keyboard.ts";
import styles from "./AskBar.module.css";

interface AskBarProps {
  placeholder: string;
  onSubmit(text: string): void;
  /** What the Bot says to it, shown above the field. */
  answer?: ReactNode;
  /** Takes the focus when it appears. */
  focus?: boolean;
  value: string;
  onChange(text: string): void;
  /** There is something to send besides the text. */
  allowEmpty?: boolean;
  /** The last one is still on its way. */
  busy?: boolean;
}

/** Asks the Bot about what is on the screen. The send button is in the tone that stands around. */
export function AskBar({
  placeholder,
  onSubmit,
  answer,
  focus = true,
  value,
  onChange,
  allowEmpty = false,
  busy = false,
}: AskBarProps) {
  const ready = !busy && (allowEmpty || value.trim() !== "");
  const submit = () => {
    if (!ready) return;
    onChange("");
    onSubmit(value.trim());
  };
  return (
    <div className={styles.card} data-answered={answer ? "" : undefined}>
      {answer && (
        <div className={styles.answer} aria-live="polite">
          {answer}
        </div>
      )}
      <div className={styles.bar}>
        <Icon name="file" />
        <input
          value={value}
          placeholder={placeholder}
          aria-label={placeholder}
          autoComplete="off"
          // biome-ignore lint/a11y/noAutofocus: whoever opened a file came to ask about it
          autoFocus={focus}
          onChange={({ target }) => onChange(target.value)}
          onKeyDown={(event) => {
            if (event.key !== "Enter" || composing(event)) return;
            event.preventDefault();
            submit();
          }}
        />
        <IconButton
          name="arrowUp"
          label="发送"
          side="top"
          className={styles.send}
          disabled={!ready}
          onClick={submit}
        />
      </div>
    </div>
  );
}
