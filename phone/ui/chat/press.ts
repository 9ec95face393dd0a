import { type MouseEvent, type PointerEvent, type TouchEvent, useRef } from "react";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";

const holdMs = 450;
/** A finger never rests quite still. */
const slack = 8;

/** Handlers that open something at a point: by a long press, or by a secondary click beside links and fields. */
export function usePress(open: (at: Point) => void) {
  const held = useRef<{ timer: ReturnType<typeof setTimeout>; x: number; y: number }>(undefined);
  /** The press has opened something: its end is no click. */
  const opened = useRef(false);
  const end = () => {
    clearTimeout(held.current?.timer);
    held.current = undefined;
  };
  return {
    onContextMenu(event: MouseEvent) {
      const inner = (event.target as Element).closest("a, button, input, textarea");
      if (inner && inner !== event.currentTarget) return;
      event.preventDefault();
      if (!held.current && !opened.current) open({ x: event.clientX, y: event.clientY });
    },
    onPointerDown({ pointerType, clientX: x, clientY: y }: PointerEvent) {
      end();
      opened.current = false;
      if (pointerType === "mouse") return;
      const timer = setTimeout(() => {
        end();
        opened.current = true;
        open({ x, y });
      }, holdMs);
      held.current = { timer, x, y };
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { x, y } = held.current ?? { x: clientX, y: clientY };
      if (Math.hypot(clientX - x, clientY - y) > slack) end();
    },
    onClickCapture(event: MouseEvent) {
      if (!opened.current) return;
      event.preventDefault();
      event.stopPropagation();
    },
    // Nor does it choose from the menu that has come under the finger.
    onTouchEnd: (event: TouchEvent) => opened.current && event.preventDefault(),
    onPointerUp: end,
    onPointerCancel: end,
  };
}
