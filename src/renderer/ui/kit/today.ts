import { useSyncExternalStore } from "react";
import { hasTimes, localTimes } from "../../app/model/time.ts";

/** No timer goes on while a computer sleeps: so often one looks at the clock. */
const lookMs = 60_000;

const today = (): number => new Date().setHours(0, 0, 0, 0);

const listeners = new Set<() => void>();
let known = 0;
let timer: ReturnType<typeof setTimeout>;

/** Whoever comes back to a computer that slept sees the right day at once. */
const comesBack = [
  [globalThis, "focus"],
  [globalThis.document, "visibilitychange"],
] as const;

function look(): void {
  clearTimeout(timer);
  const before = known;
  known = today();
  const rest = new Date().setHours(24, 0, 0, 0) - Date.now();
  timer = setTimeout(look, Math.min(lookMs, rest + 20));
  if (known !== before) for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  if (listeners.size === 0) {
    look();
    for (const [target, name] of comesBack) target?.addEventListener(name, look);
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearTimeout(timer);
    for (const [target, name] of comesBack) target?.removeEventListener(name, look);
  };
}

const never = () => () => {};

/** The start of the present day. Draws its component again when the next one has begun: "今天" does not outlive it. */
export const useToday = (): number => useSyncExternalStore(subscribe, today);

/** A Bot's text with its time markers in words that hold today. */
export function useLocalTimes(text: string): string {
  useSyncExternalStore(hasTimes(text) ? subscribe : never, today);
  return localTimes(text);
}
