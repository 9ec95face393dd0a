import { type MouseEvent, type PointerEvent, useRef } from "react";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";

const holdMs = 450;
/** A finger never rests quite still. */
const slack = 8;

/** Handlers that open something at a point: by a long press, or by a secondary click beside links and fields. */
export function usePress(open: (at: Point) => void) {
  const held = useRef<{ timer: ReturnType<typeof setTimeout>; x: number; y: number }>(undefined);
  const end = () => {
    clearTimeout(held.current?.timer);
    held.current = undefined;
  };
  return {
    onContextMenu(event: MouseEvent) {
      if ((event.target as Element).closest("a, button, input, textarea")) return;
      event.preventDefault();
      if (!held.current) open({ x: event.clientX, y: event.clientY });
    },
    onPointerDown({ pointerType, clientX: x, clientY: y }: PointerEvent) {
      end();
      if (pointerType === "mouse") return;
      const timer = setTimeout(() => {
        end();
        open({ x, y });
      }, holdMs);
      held.current = { timer, x, y };
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { x, y } = held.current ?? { x: clientX, y: clientY };
      if (Math.hypot(clientX - x, clientY - y) > slack) end();
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
}
