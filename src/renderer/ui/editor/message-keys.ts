import { useEffect, useRef } from "react";
import { isMeant, onceMore } from "../../app/surroundings/meant.ts";
import { composing } from "../kit/keyboard.ts";

interface Writing {
  /** A list of names or commands takes the key first; tells whether it did. */
  choose?(event: KeyboardEvent): boolean;
  /** Enter alone begins a new line. */
  sendOnMod: boolean;
  /** Takes back the quote of the message; none while it has no quote. */
  onUnquote?(): void;
  onSend(): void;
  /** Says why Enter has sent nothing; none where there is nothing to send. */
  tell?(note: string): void;
}

/** What the keys do where a message is written. */
export function useMessageKeys({ choose, sendOnMod, onUnquote, onSend, tell }: Writing) {
  const asked = useRef(false);
  // What was asked for goes with the words.
  useEffect(() => () => void (asked.current && tell?.("")), [tell]);
  return (event: KeyboardEvent): void => {
    const mod = event.metaKey || event.ctrlKey;
    if (choose?.(event)) event.preventDefault();
    else if (composing(event)) return;
    else if (event.key === "Escape" && onUnquote) {
      event.preventDefault();
      onUnquote();
    } else if (event.key === "Enter" && (sendOnMod ? mod : !mod && !event.shiftKey)) {
      event.preventDefault();
      asked.current = !isMeant();
      if (asked.current && tell) tell(onceMore);
      else onSend();
    }
  };
}
