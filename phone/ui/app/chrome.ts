import { useEffect, useRef } from "react";

const chromeBus = new EventTarget();

/** Tells the page of a press on one of the buttons that the application draws around it. */
export const emitChrome = (id: string): void => {
  chromeBus.dispatchEvent(new CustomEvent("chrome", { detail: id }));
};

/** Hears of those presses as long as the caller is shown. */
export function useChrome(handler: (id: string) => void): void {
  const latest = useRef(handler);
  latest.current = handler;
  useEffect(() => {
    const hear = (event: Event) => latest.current((event as CustomEvent<string>).detail);
    chromeBus.addEventListener("chrome", hear);
    return () => chromeBus.removeEventListener("chrome", hear);
  }, []);
}
