/** Where an input method is writing. */
let place: Node | undefined;
const waiting = new Set<() => void>();

const listen = <K extends keyof WindowEventMap>(name: K, hear: (event: WindowEventMap[K]) => void) =>
  globalThis.addEventListener?.(name, hear, true);

function end(): void {
  place = undefined;
  const all = [...waiting];
  waiting.clear();
  for (const work of all) work();
}
listen("compositionstart", ({ target }) => {
  place = target as Node;
});
listen("compositionend", end);
// A field that was taken away tells of no end.
for (const name of ["keydown", "pointerdown"] as const)
  listen(name, () => place?.isConnected === false && end());

/** Does the work once no word is half written: what changes the text then would tear it. */
export function whenWritten(work: () => void): void {
  if (place?.isConnected) waiting.add(work);
  else work();
}

/** Whoever writes pauses for less than this. */
export const pause = 1000;

let lastKey = Number.NEGATIVE_INFINITY;
// Whoever speaks to the system, or picks from its panels, writes without keys.
for (const name of ["keydown", "beforeinput"] as const)
  listen(name, () => {
    lastKey = performance.now();
  });

// Whoever presses a field is about to write there.
listen("pointerdown", ({ target }) => {
  if (target instanceof Element && target.closest("input, textarea, [role=textbox]"))
    lastKey = performance.now();
});

/** Does the work once they pause in writing. */
export function whenPaused(work: () => void): void {
  const left = lastKey + pause - performance.now();
  if (left > 0) setTimeout(whenPaused, left, work);
  else whenWritten(work);
}
