/*
 * A button that copies a text and shows a check mark for a moment; if the clipboard refuses, it
 * stays as it was.
 */
import { useEffect, useState } from "react";
import { classes } from "../../kit/classes.ts";
import { Glyph } from "../../kit/Icon.tsx";
import styles from "./CopyButton.module.css";

const shownMs = 1200;

/** True for a moment after each time that `mark` was called. */
export function useCopied(): [copied: boolean, mark: () => void] {
  // Time of the last mark, 0 for none. A new time restarts the timer: marks at 0 and 1000 ms keep
  // it true until about 2200.
  const [at, setAt] = useState(0);
  useEffect(() => {
    if (!at) return;
    const timer = setTimeout(() => setAt(0), shownMs);
    return () => clearTimeout(timer);
  }, [at]);
  return [at > 0, () => setAt(Date.now())];
}

interface CopyButtonProps {
  text: string;
  className?: string;
}

export function CopyButton({ text, className }: CopyButtonProps) {
  const [copied, mark] = useCopied();
  return (
    <button
      type="button"
      className={classes(styles.button, className)}
      aria-label={copied ? "已复制" : "复制"}
      onClick={() => navigator.clipboard.writeText(text).then(mark, () => {})}
    >
      <Glyph name={copied ? "check" : "copy"} size={14} />
    </button>
  );
}
