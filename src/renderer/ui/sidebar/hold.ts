import { useEffect, useRef, useState } from "react";

const mac = /mac/i.test(navigator.platform);

/** What stands before the digits on a key; elsewhere the modifier has a name too long for that, and is held anyway. */
export const modifierSign = mac ? "⌘" : "";

const modifier = mac ? "Meta" : "Control";
const holdMs = 500;

const alone = ({ altKey, shiftKey, ctrlKey, metaKey }: KeyboardEvent) =>
  !altKey && !shiftKey && !(mac ? ctrlKey : metaKey);

const pressed = ({ ctrlKey, metaKey }: KeyboardEvent) => (mac ? metaKey : ctrlKey);

/** Whether the modifier alone has been held for a while. */
export function useHold(): boolean {
  const [held, setHeld] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const end = () => {
      if (timer === undefined) return;
      clearTimeout(timer);
      timer = undefined;
      setHeld(false);
    };
    const down = (event: KeyboardEvent) => {
      if (event.key !== modifier || !alone(event)) end();
      else if (!document.hidden) timer ??= setTimeout(() => setHeld(true), holdMs);
    };
    const up = (event: KeyboardEvent) => {
      if (event.key === modifier || !pressed(event)) end();
    };
    const hide = () => document.hidden && end();
    addEventListener("keydown", down, true);
    addEventListener("keyup", up, true);
    addEventListener("blur", end);
    document.addEventListener("visibilitychange", hide);
    return () => {
      removeEventListener("keydown", down, true);
      removeEventListener("keyup", up, true);
      removeEventListener("blur", end);
      document.removeEventListener("visibilitychange", hide);
      clearTimeout(timer);
    };
  }, []);
  return held;
}

/** Hears the modifier with a digit of the number row, 1 to 9. */
export function useDigits(open: (digit: number) => void): void {
  const latest = useRef(open);
  useEffect(() => {
    latest.current = open;
  });
  useEffect(() => {
    const hear = (event: KeyboardEvent) => {
      const digit = /^Digit([1-9])$/.exec(event.code)?.[1];
      if (!digit || event.defaultPrevented || !alone(event) || !pressed(event)) return;
      event.preventDefault();
      latest.current(Number(digit));
    };
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, []);
}
