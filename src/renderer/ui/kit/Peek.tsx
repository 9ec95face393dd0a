import { PreviewCard } from "@base-ui/react/preview-card";
import { type PointerEvent, type ReactElement, type ReactNode, useEffect, useRef } from "react";
import type { Side } from "./Hint.tsx";
import { useShyOpen } from "./layers.ts";
import { leaving } from "./leave.ts";
import styles from "./Peek.module.css";

export interface PeekProps {
  /** The trigger: one element that passes its properties and its ref on to a real one. */
  children: ReactElement;
  content: ReactNode;
  side?: Side;
  /** While a menu is open or something is dragged; closes an open card at once. */
  disabled?: boolean;
  /** Width and inner spacing; 260 and "10px 12px" unless given. */
  frame?: { width: number; padding: number | string };
}

const openMs = 350;
const closeMs = 80;
const card = { width: 260, padding: "10px 12px" };

/** A card that shows more about what the pointer rests on. */
export function Peek({ children, content, disabled = false, ...place }: PeekProps) {
  const [wanted, setWanted] = useShyOpen();
  if (disabled && wanted) setWanted(false);
  return (
    <PreviewCard.Root open={wanted && !disabled} onOpenChange={(open) => setWanted(open && !disabled)}>
      <PreviewCard.Trigger delay={openMs} closeDelay={closeMs} render={children} />
      <Layer {...place}>{content}</Layer>
    </PreviewCard.Root>
  );
}

interface LayerProps extends Pick<PeekProps, "side" | "frame"> {
  children: ReactNode;
  label?: string;
  anchor?: Element | null;
  fade?: typeof fadeOut;
}

const Layer = ({ side = "right", frame = card, anchor, fade, label, children }: LayerProps) => (
  <PreviewCard.Portal>
    <PreviewCard.Positioner
      className={styles.place}
      ref={fade}
      anchor={anchor}
      positionMethod="fixed"
      side={side}
      align="start"
      sideOffset={6}
      collisionPadding={8}
    >
      <PreviewCard.Popup className={styles.card} style={frame} aria-label={label}>
        {children}
      </PreviewCard.Popup>
    </PreviewCard.Positioner>
  </PreviewCard.Portal>
);

const fadeOut = leaving(150);

/**
 * The same for triggers that stand by the thousand: they take these handlers, and only the one that the pointer
 * rests on draws a `PeekAt`.
 */
export function useRest(stay = closeMs) {
  const [open, setOpen] = useShyOpen();
  const anchor = useRef<Element>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const later = (ms: number, wanted: boolean) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(setOpen, ms, wanted);
  };
  return {
    open,
    anchor,
    trigger: {
      onPointerEnter({ currentTarget }: PointerEvent) {
        anchor.current = currentTarget;
        later(openMs, true);
      },
      onPointerLeave: () => later(stay, false),
    },
    keep: () => clearTimeout(timer.current),
    close: () => later(0, false),
  };
}

export interface PeekAtProps extends Pick<PeekProps, "side" | "frame"> {
  rest: ReturnType<typeof useRest>;
  children: ReactNode;
  /** The card's name for a screen reader. */
  label?: string;
}

export const PeekAt = ({ rest, children, label, ...place }: PeekAtProps) => (
  <PreviewCard.Root open>
    <Layer {...place} label={label} anchor={rest.anchor.current} fade={fadeOut}>
      <div onPointerEnter={rest.keep} onPointerLeave={rest.trigger.onPointerLeave}>
        {children}
      </div>
    </Layer>
  </PreviewCard.Root>
);
