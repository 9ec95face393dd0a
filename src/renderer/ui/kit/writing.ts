import { isAstray, letStray } from "./astray.ts";
import { writes } from "./keyboard.ts";
import { whenWritten } from "./pauses.ts";

const textFields =
  "textarea, [role=textbox], input:not([type=checkbox], [type=radio], [type=range], [type=file])";

/** Within a card: takes what its Bot must not read. */
const unshared = "input[type=password], [data-private]";

/** What takes words. */
const isField = (target: EventTarget | null): target is Element =>
  target instanceof Element && target.matches(textFields);

/** The person has a field to write in, which nobody takes from them. */
export const isWriting = (): boolean => isField(document.activeElement);

/**
 * Whom the next words are for. A card's field is often given what nobody else may read, and it can go from under the
 * person's hands: once they were in one, only they themselves go back to the draft. "left" says that they have done
 * something else since.
 */
let meant: "draft" | "field" | "card" | "left" = "draft";

/** Their words may be what a Bot must not read: then no press beside the draft leads back to it. */
let withheld = false;

const holdsUnshared = (part: Element): boolean => Boolean(part.closest("article")?.querySelector(unshared));

function writeIn(field: Element): void {
  meant = field.role === "textbox" ? "draft" : field.closest("article") ? "card" : "field";
  withheld = holdsUnshared(field);
}

/** What they did last: they wrote, did something else in a field, or turned to what is none. */
let last: "wrote" | "in a field" | "elsewhere" = "elsewhere";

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

const endWord = (): void => {
  if (last === "wrote") last = "in a field";
};

/** The person has turned to something else: what changes now may be what they asked for. */
export const turnAway = (): void => {
  endWord();
  uncalled = false;
  if (meant === "card") meant = "left";
  if (meant === "field") meant = "draft";
};

/** What changes now was asked for by nobody: the draft waits until it is pressed. */
export const keepFromDraft = (): void => {
  uncalled = true;
  meant = "card";
  withheld = true;
};

/** A card has taken what was written in it: what comes next is for the draft. */
export function goOnInDraft(): void {
  if (meant === "card") meant = "draft";
}

/** Who answers a question that nobody here asked for goes on where they were. */
function noteAnswer(target: EventTarget | null): void {
  if (!uncalled || !(target instanceof Element) || !target.closest("[role=alertdialog]")) return;
  uncalled = false;
  meant = "draft";
}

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
  if (!isField(target)) return;
  writeIn(target);
  unseen = holdsUnseen(target);
});
listen("input", ({ target }) => {
  unseen = holdsUnseen(target);
});
listen("blur", ({ target }) => {
  if (target === window) endWord();
});
listen("click", () => {
  notePress();
  uncalled = false;
});
listen("pointerdown", ({ target }) => {
  notePress();
  noteAnswer(target);
  uncalled = false;
  unseen = holdsUnseen(target);
  const inField = target instanceof Element && target.closest(textFields) !== null;
  last = inField ? "in a field" : "elsewhere";
  if (inField || !(target instanceof Element)) return;
  turnAway();
  if (meant === "left" && !withheld) meant = "draft";
  // Beside the field that was meant, perhaps.
  if (holdsUnshared(target)) meant = "card";
});
listen("keydown", (event) => {
  if (isAstray(event)) {
    event.preventDefault();
    event.stopImmediatePropagation();
    return;
  }
  const { target, key } = event;
  const inField = isField(target);
  const held = event.ctrlKey || event.metaKey;
  const commands = held && !/^[acvxyz]$/i.test(key);
  const ends = key === "Enter" || key === "Escape";
  if (commands || ends || !inField) notePress();
  if (ends || key === " ") noteAnswer(target);
  if (key === "Tab" || (key === "Enter" && holdsUnseen(target))) unseen = false;
  if (inField) last = held ? "in a field" : "wrote";
  // Without a field they may still be writing.
  else if (commands || ends || (target !== document.body && !writes(event))) last = "elsewhere";

  // Whoever can't see what they write may have meant the field alone, and not what it closes.
  if (key === "Escape" && target instanceof HTMLInputElement && target.type === "password") keepFromDraft();
  else if (commands || (ends && meant !== "card")) turnAway();
  else if (inField) writeIn(target);
});

/** What is typed while nothing has the focus can only be for the draft. */
export const meansDraft = (): boolean => meant === "draft" && !unseen;

/** Whether a field that has just come may take the focus by itself: their next letters may be meant for another one. */
export const mayTakeFocus = (): boolean => !uncalled && !unseen;

/** Gives a field the focus that nobody has pressed, where it may have it. What stands above it stays in view. */
export function take(field: HTMLElement | null | undefined): void {
  whenWritten(() => mayTakeFocus() && field?.focus({ preventScroll: true }));
}

/**
 * Whether the draft may take the focus by itself: another chat was chosen, or came because the one before is gone, or
 * something has changed in the same.
 */
export function mayTurnToDraft(chat: "chosen" | "gone" | "same"): boolean {
  // Nobody chooses another chat in the middle of a word, or deletes one in its draft.
  if ((chat === "chosen" && last === "wrote") || (chat === "gone" && last !== "elsewhere")) keepFromDraft();
  return !unseen && (meant === "draft" || meant === "left") && (chat !== "same" || !isWriting());
}

/** Whether what had the focus may have it back from a layer that has gone: they may still be writing for that one. */
function mayGoBack(to: Element): boolean {
  if (to.role === "textbox") return meansDraft();
  return hides(to) || !isField(to) || (meant !== "card" && !unseen);
}

/** Gives the focus back to what had it before a layer came, or to what stands in for that. */
export function goBack(from: Element, to: Element | undefined): void {
  if (to instanceof HTMLElement && mayGoBack(to)) {
    to.focus({ preventScroll: true });
    // The layer went by itself: the next keys are still meant for that.
    if (!isField(to) && !pressed) letStray(to);
  }
  // The field in which they were writing has been switched off meanwhile, or is gone.
  const wrote = isField(from) && !from.matches("[role=textbox], [data-meanwhile]");
  if (wrote && document.activeElement === document.body) keepFromDraft();
}
