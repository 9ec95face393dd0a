import { type ReactElement, type ReactNode, useEffect } from "react";
import type { Side } from "./Hint.tsx";
import { needed } from "./needed.tsx";
import { type Resting, useResting, withHandlers } from "./resting.ts";

interface PeekFrame {
  side?: Side;
  /** Width and inner spacing; 260 and "10px 12px" unless given. */
  frame?: { width: number; padding: number | string };
  /** The card's name for a screen reader. */
  label?: string;
}

interface PeekProps extends PeekFrame {
  /** The trigger: one element that passes its properties on to a real one. */
  children: ReactElement;
  content: ReactNode;
  /** While a menu is open or something is dragged; closes an open card at once. */
  disabled?: boolean;
}

const closeMs = 80;

/** For triggers that draw a `PeekAt` themselves, as soon as it is open. */
export const useRest = (stay = closeMs): Resting => useResting({ openMs: 350, closeMs: stay, focusMs: 350 });

export interface PeekAtProps extends PeekFrame {
  rest: Resting;
  children: ReactNode;
}

/** The card beside what the pointer rests on. */
export const PeekAt = needed<PeekAtProps>(async () => (await import("./PeekLayer.tsx")).PeekLayer);

/** A card that shows more about what the pointer rests on. */
export function Peek({ children, content, disabled = false, ...place }: PeekProps) {
  const rest = useRest();
  const { open, close } = rest;
  useEffect(() => {
    if (disabled && open) close();
  });
  return (
    <>
      {withHandlers(children, rest.trigger)}
      {open && !disabled && (
        <PeekAt rest={rest} {...place}>
          {content}
        </PeekAt>
      )}
    </>
  );
}
