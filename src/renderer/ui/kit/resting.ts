import {
  cloneElement,
  type FocusEvent,
  type PointerEvent,
  type ReactElement,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useRef,
} from "react";
import { useShyOpen } from "./layers.ts";

/** A layer that shows while the pointer rests on its trigger, or the keyboard's focus. */
export interface Resting {
  open: boolean;
  /** What the pointer rests on. */
  anchor: RefObject<Element | null>;
  /** For the trigger. */
  trigger: Handlers;
  /** The pointer has come into the layer. */
  keep(): void;
  leave(): void;
  close(): void;
}

type Handlers = Partial<Record<`on${string}`, (event: never) => void>>;

interface Delays {
  openMs: number;
  closeMs: number;
  focusMs: number;
}

/** The last key went from one control to the next; a focus that was given back says nothing of what is looked at. */
let walking = false;
globalThis.addEventListener?.(
  "keydown",
  ({ key }) => {
    walking = /^(?:Tab|Arrow|Home|End)/.test(key);
  },
  true,
);

export function useResting({ openMs, closeMs, focusMs }: Delays): Resting {
  const [open, setOpen] = useShyOpen();
  const anchor = useRef<Element>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const soon = (ms: number, wanted: boolean) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(setOpen, ms, wanted);
  };
  const rest = (ms: number, { currentTarget }: SyntheticEvent) => {
    anchor.current = currentTarget;
    soon(ms, true);
  };
  const leave = () => soon(closeMs, false);
  return {
    open,
    anchor,
    trigger: {
      onPointerEnter: (event: PointerEvent) => event.pointerType === "mouse" && rest(openMs, event),
      onPointerLeave: leave,
      onFocus(event: FocusEvent) {
        if (walking && event.target.matches(":focus-visible")) rest(focusMs, event);
      },
      onBlur: leave,
    },
    keep: () => clearTimeout(timer.current),
    leave,
    close: () => soon(0, false),
  };
}

/** The element with these handlers beside its own. */
export function withHandlers(element: ReactElement, handlers: Handlers): ReactElement {
  const own = element.props as Handlers;
  const both = Object.entries(handlers).map(([name, handle]) => [
    name,
    (event: never) => {
      own[name as keyof Handlers]?.(event);
      handle?.(event);
    },
  ]);
  return cloneElement(element, Object.fromEntries(both));
}
