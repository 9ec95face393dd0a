/** Where an input method is writing. */
let place: Node | undefined;
const waiting = new Set<() => void>();

globalThis.addEventListener?.(
  "compositionstart",
  ({ target }) => {
    place = target as Node;
  },
  true,
);
globalThis.addEventListener?.("compositionend", () => {
  place = undefined;
  const all = [...waiting];
  waiting.clear();
  for (const work of all) work();
});

/** Does the work once no word is half written: what changes the text then would tear it. */
export function whenWritten(work: () => void): void {
  if (place?.isConnected) waiting.add(work);
  else work();
}

/** The person has a field to write in, which nobody takes from them. */
export const isWriting = (): boolean =>
  document.activeElement?.matches("input, textarea, [role=textbox]") === true;
