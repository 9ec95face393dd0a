import { isAstray, letStray } from "./astray.ts";
import { whenPaused, whenWritten } from "./pauses.ts";

const textFields =
  "textarea, [role=textbox], input:not([type=checkbox], [type=radio], [type=range], [type=file])";

/** What takes words. */
const isField = (target: EventTarget | null): target is Element =>
  target instanceof Element && target.matches(textFields);

/** The person has a field to write in, which nobody takes from them. */
export const isWriting = (): boolean => isField(document.activeElement);

/**
 * The cursor follows presses: only after one it goes to the draft by itself. What the person did last:
 * - "pressed": whatever comes of it may have the cursor;
 * - "drafting", "writing": they write in the draft, or in another field; their words belong there alone;
 * - "interrupted": what stands there now was asked for by nobody. No field takes the cursor until they press something;
 * - "hidden": they are in the middle of a text that can't be seen. Only the pointer, Tab and its own Enter lead out.
 */
let last: "pressed" | "drafting" | "writing" | "interrupted" | "hidden" = "pressed";

const hides = (field: EventTarget | null): field is HTMLInputElement =>
  field instanceof HTMLInputElement && field.matches("[type=password], [data-hidden]");

const writingIn = (field: Element) => (hides(field) && field.value !== "" ? "hidden" : "writing");

/** Within a card that takes what its Bot must not read: whoever presses there may mean one of its fields. */
const isPrivate = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  Boolean(target.closest("article")?.querySelector("input[type=password], [data-private]"));

/** The person has turned to something else, by a way that this page can't see as a press. */
export const turnAway = (): void => {
  if (last !== "interrupted" && last !== "hidden") last = "pressed";
};

/** What changes now was asked for by nobody. */
export const interrupt = (): void => {
  if (last !== "hidden") last = "interrupted";
};

/** A private card has taken what was written in it: what comes after a pause is for the draft, and no more a password's end. */
export const goOnInDraft = (): void =>
  whenPaused(() => {
    if (last === "writing" && !isWriting()) last = "pressed";
  });

/** They have just done what may close a layer. */
let pressed = false;
let pressEnds: ReturnType<typeof setTimeout>;
/** What a press closes is gone by then; a timer waits for a slow computer that still draws it. */
const atOnce = 100;
const notePress = () => {
  pressed = true;
  clearTimeout(pressEnds);
  pressEnds = setTimeout(() => {
    pressed = false;
  }, atOnce);
};

const listen = <K extends keyof WindowEventMap>(name: K, hear: (event: WindowEventMap[K]) => void) =>
  globalThis.addEventListener?.(name, hear, true);

listen("focusin", ({ target }) => {
  if (isField(target)) last = target.role === "textbox" ? "pressed" : writingIn(target);
});
// The draft takes its letters before the browser does, and then there is no `input`.
for (const written of ["beforeinput", "input"] as const)
  listen(written, ({ target }) => {
    if (isField(target)) last = target.role === "textbox" ? "drafting" : writingIn(target);
  });
for (const press of ["pointerdown", "click"] as const)
  listen(press, ({ target }) => {
    notePress();
    const field = target instanceof Element && target.closest(textFields);
    if (field) last = field.role === "textbox" ? "pressed" : writingIn(field);
    else last = isPrivate(target) ? "writing" : "pressed";
  });
// Whoever comes back by a notice has pressed that.
listen("blur", ({ target }) => {
  if (target === window && last === "drafting") last = "pressed";
});
listen("keydown", (event) => {
  if (isAstray(event)) {
    event.preventDefault();
    event.stopImmediatePropagation();
    return;
  }
  const { target, key } = event;
  const commands = (event.ctrlKey || event.metaKey) && !/^[acvxyz]$/i.test(key);
  const ends = key === "Enter" || key === "Escape";
  if (commands || ends || !isField(target)) notePress();
  if (last === "hidden" && (key === "Tab" || (key === "Enter" && hides(target)))) last = "writing";
  // Whoever can't see what they write may have meant the field alone, and not what it closes.
  if (key === "Escape" && target instanceof HTMLInputElement && target.type === "password") last = "hidden";
  // Where nothing has the focus Enter belongs to what they still write.
  else if (last !== "hidden" && (commands || (ends && target !== document.body && !isPrivate(target))))
    last = "pressed";
});

/** What is typed while nothing has the focus can only be for the draft. */
export const meansDraft = (): boolean => last === "pressed" || last === "drafting";

/** Gives a field the focus that nobody has pressed, where it may have it. What stands above it stays in view. */
export function take(field: HTMLElement | null | undefined): void {
  whenWritten(() => last !== "interrupted" && last !== "hidden" && field?.focus({ preventScroll: true }));
}

/** Whether the draft may take the focus by itself, since something has changed there or `another` chat has come. */
export function mayTurnToDraft(another = false): boolean {
  // Nobody chooses another chat in the middle of a word.
  if (another && last === "drafting") interrupt();
  return another ? last === "pressed" : meansDraft() && !isWriting();
}

/** Whether what had the focus may have it back from a layer that has gone: they may still be writing for that one. */
function mayGoBack(to: Element): boolean {
  if (to.role === "textbox") return meansDraft();
  return hides(to) || !isField(to) || last !== "hidden";
}

/** Gives the focus back to what had it before a layer came, or to what stands in for that. */
export function goBack(from: Element, to: Element | undefined): void {
  if (to instanceof HTMLElement && mayGoBack(to)) {
    to.focus({ preventScroll: true });
    // The layer went by itself: the next keys are still meant for that.
    if (!isField(to) && !pressed) letStray(to);
  }
  // The field in which they were writing has been switched off meanwhile, or is gone.
  if (hides(from) && document.activeElement === document.body) last = "hidden";
}
