/*
 * Draws a tooltip beside one trigger element: the trigger's handlers feed `useResting`, and
 * `HintLayer` is mounted only while that reports open.
 */
import type { ReactElement } from "react";
import { needed } from "./needed.tsx";
import { useResting, withHandlers } from "./resting.ts";

export type Side = "top" | "right" | "bottom" | "left";

interface HintProps {
  label: string;
  /** The trigger: one element that passes its properties on to a real one. */
  children: ReactElement;
  side?: Side;
}

/**
 * The dynamic import keeps the tooltip library out of this module's static imports.
 */
const HintLayer = needed(async () => (await import("./HintLayer.tsx")).HintLayer);

const delays = { openMs: 400, closeMs: 0, focusMs: 0 };

/** A tooltip. */
export function Hint({ label, children, side = "top" }: HintProps) {
  const { open, anchor, trigger, close } = useResting(delays);
  // A press or click closes the hint.
  return (
    <>
      {withHandlers(children, { ...trigger, onPointerDown: close, onClick: close })}
      {open && <HintLayer label={label} side={side} anchor={anchor} />}
    </>
  );
}
