/**
 * Enter in a composer sends, unless it is the second press of one that was for something elsewhere, or words have come in
 * there by themselves since the person last wrote or pressed there: these composers, as their `data-sends` names them.
 */
const strange = new Set<string>();
/** When Enter was pressed elsewhere, unless they have pressed another key since, or written or pressed in a composer. */
let entered = Number.NEGATIVE_INFINITY;
/** Whoever looks before they press again takes longer from when the key came up. */
const soon = 400;
/** Whether the key that is being heard may send. */
let meant = true;

const composerOf = (target: EventTarget | null): string =>
  (target instanceof Element && target.closest<HTMLElement>("[data-sends]")?.dataset.sends) || "";

const listen = <K extends keyof WindowEventMap>(name: K, hear: (event: WindowEventMap[K]) => void) =>
  globalThis.addEventListener?.(name, hear, true);

function touch({ target }: Event): void {
  const composer = composerOf(target);
  if (composer === "") return;
  strange.delete(composer);
  entered = Number.NEGATIVE_INFINITY;
}
for (const name of ["beforeinput", "paste", "drop", "pointerdown"] as const) listen(name, touch);
listen("keydown", ({ key, repeat, target, timeStamp }) => {
  const composer = composerOf(target);
  meant = !repeat && !strange.has(composer) && timeStamp - entered > soon;
  if (repeat || /^(?:Alt|Control|Meta|Shift)$/.test(key)) return;
  strange.delete(composer);
  entered = composer === "" && key === "Enter" ? timeStamp : Number.NEGATIVE_INFINITY;
});
listen("keyup", ({ key }) => {
  if (key === "Enter" && entered > 0) entered = performance.now();
});

/** Whether Enter, which is being heard, may send what stands there. */
export const isMeant = (): boolean => meant;

/** Words have come by themselves into a chat's composer, or a thread's. */
export const comeIn = (composer: string): unknown => strange.add(composer);

/** What a person reads whose Enter has sent nothing for that. */
export const onceMore = "再按一次就发出去";
