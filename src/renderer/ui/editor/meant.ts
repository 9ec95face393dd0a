import { controls } from "../kit/clicks.ts";

/**
 * Enter sends only what the person has their hands in: the composer in which they last wrote or pressed something, or
 * where a press has "put" something. Else they may not have looked at what stands there: they last pressed something
 * elsewhere, or words have come by themselves. After a "key" elsewhere its second press may still be on its way.
 */
let hands: Element | "put" | "key" | "elsewhere" = "elsewhere";
/** Whether the key that is being heard found it so. */
let meant = false;

const composerOf = (target: EventTarget | null): Element | null =>
  target instanceof Element ? target.closest("[data-sends]") : null;

const listen = <K extends keyof WindowEventMap>(name: K, hear: (event: WindowEventMap[K]) => void) =>
  globalThis.addEventListener?.(name, hear, true);

listen("keydown", ({ key, repeat, target }) => {
  if (/^(?:Alt|Control|Meta|Shift)$/.test(key)) return;
  const composer = composerOf(target);
  meant = !repeat && composer !== null && (hands === composer || hands === "put");
  if (!repeat) hands = composer ?? "key";
});
for (const name of ["beforeinput", "input", "paste"] as const)
  listen(name, ({ target }) => {
    hands = composerOf(target) ?? hands;
  });
for (const name of ["pointerdown", "drop"] as const)
  listen(name, ({ target }) => {
    // A press on a text or beside it leads nowhere.
    const leads = name === "drop" || (target instanceof Element && target.closest(controls));
    hands = composerOf(target) ?? (leads ? "elsewhere" : hands);
  });

/** Whether Enter, which is being heard, may send what stands there. */
export const isMeant = (): boolean => meant;

/** A press has put something into the composer that has the focus or gets it now. */
export function putIn(): void {
  if (hands !== "key") hands = "put";
}

/** Words have come by themselves into the composer of that field. */
export function comeIn(field: Element | null): void {
  if (hands === "put" || hands === composerOf(field)) hands = "elsewhere";
}

/** What a person reads whose Enter has sent nothing for that. */
export const onceMore = "再按一次就发出去";
