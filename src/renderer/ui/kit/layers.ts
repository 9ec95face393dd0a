import {
  type MouseEvent,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { flushSync } from "react-dom";
import { createSignal } from "../../app/surroundings/surroundings.ts";
import { composing } from "./keyboard.ts";
import { isGone } from "./leave.ts";
import { goBack } from "./writing.ts";

/** A sheet lies over the window, a menu or a question wants an answer before anything else, a file lies in the chat. */
type Kind = "sheet" | "question" | "file";

const open: { kind: Kind }[] = [];
let spent: Event | undefined;
let pressed: object | undefined;

const changed = createSignal();

/** Whether something of these kinds is open. */
export const lies = (...kinds: Kind[]): boolean => open.some(({ kind }) => kinds.includes(kind));

/** The same for what is drawn by it. */
export const useLies = (...kinds: Kind[]): boolean =>
  useSyncExternalStore(changed.subscribe, () => lies(...kinds));

/** What stands above all layers closes none of them by a press. */
const notePress = ({ target }: Event) => {
  pressed = (target as Element).closest("[data-beyond]") ? undefined : open.at(-1);
};

/** What the base components tell about a wish to close. */
interface Dismissal {
  reason: string;
  event: Event;
}

/**
 * Puts what is open into the pile of layers. The answer tells whether a dismissal is this layer's own: one
 * Escape, or one press outside, closes the topmost layer alone, wherever the layers stand in the page.
 */
export function useLayer(kind: Kind, shown = true): (dismissal: Dismissal) => boolean {
  const layer = useRef({ kind }).current;
  useLayoutEffect(() => {
    if (!shown) return;
    open.push(layer);
    changed.tell();
    // Layers close at different moments of a press: what counts is the pile as the press found it.
    addEventListener("pointerdown", notePress, true);
    return () => {
      open.splice(open.indexOf(layer), 1);
      changed.tell();
    };
  }, [shown, layer]);

  return useCallback(
    ({ reason, event }) => {
      if (reason === "outside-press") return pressed === layer;
      if (reason !== "escape-key") return true;
      if (event === spent || composing(event as KeyboardEvent) || open.at(-1) !== layer) return false;
      spent = event;
      return true;
    },
    [layer],
  );
}

const homes: Element[] = [];

/** The `ref` of a dialog's element. Nobody who only listens, or goes by Tab, gets out of it. */
export function homeOf(element: Element | null): (() => void) | undefined {
  if (!element) return undefined;
  homes.push(element);
  changed.tell();
  return () => {
    homes.splice(homes.indexOf(element), 1);
    changed.tell();
  };
}

/** Where to draw what has to be within reach whatever is open: in the topmost dialog, else in the page. */
export const useHome = (): Element =>
  useSyncExternalStore(changed.subscribe, () => homes.at(-1) ?? document.body);

/** Goes on at once, or when the person has let go of what is written. */
type Guard = (next: () => void) => void;

/** What stands on the screen can be told by the latest of its functions, from the pile of its kind. */
function usePiled<A extends unknown[]>(pile: ((...args: A) => void)[], own: (...args: A) => void): void {
  const latest = useRef(own);
  useLayoutEffect(() => {
    latest.current = own;
  });
  useLayoutEffect(() => {
    const mine = (...args: A) => latest.current(...args);
    pile.push(mine);
    return () => {
      pile.splice(pile.indexOf(mine), 1);
    };
  }, [pile]);
}

const guards: Guard[] = [];
const questions: (() => void)[] = [];
const sheets: (() => void)[] = [];

/** For a link: what it leads to would lie beneath the questions that stand. Each is answered by its way back. */
export const dropQuestions = (): void => {
  for (const back of questions.toReversed()) back();
};

/** For a key or a link that takes away what is open: each sheet in which something is written asks first, from the top. */
export const leave: Guard = (next) => guards.reduce<() => void>((then, guard) => () => guard(then), next)();

/** Stands before what is written as long as it is on the screen. */
export const useGuard = (guard: Guard): void => usePiled(guards, guard);

/** A question goes by that where `dropQuestions` is called. */
export const useWayBack = (back: () => void): void => usePiled(questions, back);

/** For whoever leads to what lies beneath: closes the sheets that are open, from the top. */
export const closeSheets = (): void => {
  for (const close of sheets.toReversed()) close();
};

/** Closes the topmost sheet as its own cross does: what is written there is asked for first. */
export function closeTop(): void {
  const close = sheets.at(-1);
  if (close) guards.at(-1)?.(close);
}

/** A sheet goes by that where `closeSheets` is called. */
export const useClosed = (close: () => void): void => usePiled(sheets, close);

/** What had the focus in a layer that is gone, to what had it before that layer came. */
const before = new WeakMap<Element, Element>();
/** Is about to have the focus back. */
let returning: Element | undefined;

const focused = (): Element | undefined =>
  document.activeElement && document.activeElement !== document.body ? document.activeElement : undefined;

/** Gives the focus back when the layer goes, unless something that just opened has taken it. */
export function useFocusBack(): void {
  // Fields within may take the focus as soon as they stand there.
  const [origin] = useState(() => focused() ?? returning);
  useLayoutEffect(() => {
    if (!origin) return;
    return () => {
      const last = focused();
      if (last && last !== origin) before.set(last, origin);
      returning = origin;
      queueMicrotask(() => {
        returning = undefined;
        let target = focused() ? undefined : origin;
        while (target && isGone(target)) {
          const earlier = before.get(target);
          before.delete(target);
          target = earlier;
        }
        // What has come in the place of this layer may go back the same way.
        if (target && target !== origin) before.set(origin, target);
        goBack(origin, target);
      });
    };
  }, [origin]);
}

/**
 * The `initialFocus` of a dialog, whose parts can't have the focus before the next frame: until then it has it itself, so
 * that no key presses what stands behind it. It keeps it where it scrolls: a button at its end would lead past the words.
 */
export const focusAtOnce =
  (dialog: RefObject<HTMLElement | null>, first: RefObject<HTMLElement | null> = dialog) =>
  (): HTMLElement | null => {
    const { current } = dialog;
    if (!current?.contains(document.activeElement)) current?.focus({ preventScroll: true });
    return current && current.scrollHeight > current.clientHeight ? current : first.current;
  };

/** For the ground around a dialog: a press there leaves the focus inside. */
export const keepFocus = (event: MouseEvent) => {
  if (event.target === event.currentTarget) event.preventDefault();
};

/**
 * The open state of what only the resting pointer shows. It goes at any key, before anybody else hears of the key,
 * so that Escape closes the dialog below at once.
 */
export function useShyOpen(): [boolean, (open: boolean) => void] {
  const [open, setOpen] = useState(false);
  useEffect(() => {
    if (!open) return;
    const hide = () => flushSync(() => setOpen(false));
    addEventListener("keydown", hide, true);
    return () => removeEventListener("keydown", hide, true);
  }, [open]);
  return [open, setOpen];
}
