import { writes } from "./keyboard.ts";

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
function end(): void {
  place = undefined;
  const all = [...waiting];
  waiting.clear();
  for (const work of all) work();
}
globalThis.addEventListener?.("compositionend", end);
// A field that was taken away tells of no end.
for (const name of ["keydown", "pointerdown"])
  globalThis.addEventListener?.(name, () => place?.isConnected === false && end(), true);

/** Does the work once no word is half written: what changes the text then would tear it. */
export function whenWritten(work: () => void): void {
  if (place?.isConnected) waiting.add(work);
  else work();
}

/** What takes words. */
const textFields =
  "textarea, [role=textbox], input:not([type=checkbox], [type=radio], [type=range], [type=file])";

/** The person has a field to write in, which nobody takes from them. */
export const isWriting = (): boolean => document.activeElement?.matches(textFields) === true;

/**
 * Whom the next words are for. A card's field is often given what nobody else may read, and it can go from under the
 * person's hands: once they were in one, only they themselves go back to the draft. "left" says that they have done
 * something else since.
 */
let meant: "draft" | "field" | "card" | "left" = "draft";

const meantIn = (field: Element): typeof meant =>
  field.role === "textbox" ? "draft" : field.closest("article") ? "card" : "field";

/** Their last key has written something. */
let midWord = false;
/** Their last press or key went to a field. */
let inField = false;

/**
 * They are in the middle of a text that can't be seen. Where a key or a link leads away from it, its rest is for nobody
 * until they press something, go on by Tab or write elsewhere.
 */
let unseen = false;

const hides = (field: EventTarget | null): field is HTMLInputElement =>
  field instanceof HTMLInputElement && field.matches("[type=password], [data-hidden]");
const holdsUnseen = (field: EventTarget | null): boolean => hides(field) && field.value !== "";

/** What stands there now was asked for by nobody. */
let uncalled = false;

/** The person has turned to something else: what changes now may be what they asked for. */
export const turnAway = (): void => {
  uncalled = false;
  midWord = false;
  if (meant === "card") meant = "left";
  if (meant === "field") meant = "draft";
};

/** What changes now was asked for by nobody: the draft waits until it is pressed. */
export const keepFromDraft = (): void => {
  uncalled = true;
  meant = "card";
};

/** Who answers a question that nobody here asked for goes on where they were. */
function noteAnswer(target: EventTarget | null): void {
  if (!uncalled || !(target instanceof Element) || !target.closest("[role=alertdialog]")) return;
  uncalled = false;
  meant = "draft";
}

/** Whoever writes pauses for less than this. */
const pause = 1000;
let lastKey = Number.NEGATIVE_INFINITY;

/** What a press closes is gone by then. */
const atOnce = 100;
/** When they last did what may close a layer. */
let pressed = Number.NEGATIVE_INFINITY;
/** Has the focus back from a layer that went by itself: until they pause, their keys are meant for that one. */
let beneath: Element | undefined;

/** Does the work once they pause in writing. */
export function whenPaused(work: () => void): void {
  const left = lastKey + pause - performance.now();
  if (left > 0) setTimeout(whenPaused, left, work);
  else whenWritten(work);
}

const buttons = "button:not([aria-haspopup]), a, [role=switch]";
/** When a letter last went to a button. */
let strayed = Number.NEGATIVE_INFINITY;

/** Whoever writes on without a field presses nothing by the space or the Enter that belong to their words. */
function isAstray(event: KeyboardEvent, now: number): boolean {
  const { target, key } = event;
  if (!(target instanceof Element) || !target.matches(buttons)) return false;
  const presses = key === " " || key === "Enter";
  const astray = presses && now - strayed < pause;
  if (astray || (!presses && writes(event))) strayed = now;
  return astray;
}

let broughtAt = Number.NEGATIVE_INFINITY;
const note = () => {
  broughtAt = performance.now();
};

/** Something that nobody here asked for came so lately that a press may be meant for what was there before. */
export const hasJustCome = (): boolean => performance.now() - broughtAt < 400;

/**
 * Brings what nobody here asked for: a link that a page in a browser opened, another window's size. It waits until they
 * pause in writing, and then no field takes the focus by itself until they press something.
 */
export function unasked(work: () => void): void {
  // The window has come forward already.
  note();
  whenPaused(() => {
    keepFromDraft();
    work();
    note();
  });
}

/** A card has taken what was written in it: what comes next is for the draft. */
export function goOnInDraft(): void {
  if (meant === "card") meant = "draft";
}

/** Whether a field that has just come may take the focus by itself: their next letters may be meant for another one. */
export const mayTakeFocus = (): boolean => !uncalled && !unseen;

/** Gives a field the focus that nobody has pressed, where it may have it. What stands above it stays in view. */
export function take(field: HTMLElement | null | undefined): void {
  whenWritten(() => mayTakeFocus() && field?.focus({ preventScroll: true }));
}

const listen = <K extends keyof WindowEventMap>(name: K, hear: (event: WindowEventMap[K]) => void) =>
  globalThis.addEventListener?.(name, hear, true);

listen("focusin", ({ target }) => {
  if (!(target instanceof Element) || !target.matches(textFields)) return;
  meant = meantIn(target);
  unseen = holdsUnseen(target);
});
// Whoever speaks to the system, or picks from its panels, writes without keys.
listen("beforeinput", () => {
  lastKey = performance.now();
});
listen("input", ({ target }) => {
  unseen = holdsUnseen(target);
});
listen("blur", ({ target }) => {
  if (target === window) midWord = false;
});
listen("click", () => {
  pressed = performance.now();
  uncalled = false;
});
listen("pointerdown", ({ target }) => {
  pressed = performance.now();
  noteAnswer(target);
  uncalled = false;
  midWord = false;
  unseen = holdsUnseen(target);
  inField = target instanceof Element && target.closest(textFields) !== null;
  if (inField || !(target instanceof Element)) return;
  turnAway();
  // Beside the field that was meant.
  if (target.closest("article")?.querySelector(textFields)) meant = "card";
});
listen("keydown", (event) => {
  const { target, key, ctrlKey, metaKey } = event;
  const now = performance.now();
  if (target !== beneath || now - lastKey > pause) beneath = undefined;
  lastKey = now;
  if ((beneath && (key === "Enter" || key === " ")) || isAstray(event, now)) {
    event.preventDefault();
    event.stopImmediatePropagation();
    return;
  }
  if (/^(?:Enter|Escape| )$/.test(key)) noteAnswer(target);
  inField = target instanceof Element && target.matches(textFields);
  if (key === "Tab" || (key === "Enter" && holdsUnseen(target))) unseen = false;
  const commands = (ctrlKey || metaKey) && !/^[acvxyz]$/i.test(key);
  if (commands || !inField || key === "Enter" || key === "Escape") pressed = now;
  const ends = (key === "Enter" || key === "Escape") && meant !== "card";
  // Whoever can't see what they write may have meant the field alone, and not what it closes.
  if (key === "Escape" && target instanceof HTMLInputElement && target.type === "password") keepFromDraft();
  else if (commands || ends) turnAway();
  else if (inField) {
    meant = meantIn(target as Element);
    midWord = !ctrlKey && !metaKey;
  }
});

/** What is typed while nothing has the focus can only be for the draft. */
export const meansDraft = (): boolean => meant === "draft" && !unseen;

/** Whether what had the focus may have it back from a layer that has gone: they may still be writing for that one. */
function mayGoBack(to: Element): boolean {
  if (to.role === "textbox") return meansDraft();
  return hides(to) || !to.matches(textFields) || (meant !== "card" && !unseen);
}

/** Gives the focus back to what had it before a layer came, or to what stands in for that. */
export function goBack(from: Element, to: Element | undefined): void {
  if (to instanceof HTMLElement && mayGoBack(to)) {
    to.focus({ preventScroll: true });
    const now = performance.now();
    if (!to.matches(textFields) && now - pressed > atOnce) {
      beneath = to;
      lastKey = now;
    }
  }
  // The field in which they were writing has been switched off meanwhile, or is gone.
  const lost =
    document.activeElement === document.body && from.role !== "textbox" && from.matches(textFields);
  if (lost) keepFromDraft();
}

/**
 * Whether the draft may take the focus by itself: another chat was chosen, or came because the one before is gone, or
 * something has changed in the same.
 */
export function mayTurnToDraft(chat: "chosen" | "gone" | "same"): boolean {
  // Nobody chooses another chat in the middle of a word, or deletes one in its draft.
  if ((chat === "chosen" && midWord) || (chat === "gone" && inField)) keepFromDraft();
  return !unseen && (meant === "draft" || meant === "left") && (chat !== "same" || !isWriting());
}
