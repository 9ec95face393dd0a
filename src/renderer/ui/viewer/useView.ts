/*
 * Keeps the zoom and offset of the picture on a stage and supplies the handlers that change them.
 * The natural size and the room give a fitted size at scale 1, and that box limits the zooming and
 * panning. The geometry comes from `zoomTo` and `bound`; this hook adds the phase, which tells how
 * a change is shown. A press is held in a ref until release, and the shared `moved` flag keeps the
 * click after a drag from zooming.
 */
import { type MouseEvent, type PointerEvent, type RefObject, useRef, useState } from "react";
import type { Size } from "../kit/size.ts";
import { aside, bound, MAX, still, type ViewState, zoomTo } from "./zoom.ts";

const clickZoom = 2.5;
/** A press that travels further is a drag. */
const moves = 4;

const above = 8;

interface Setting {
  stage: RefObject<HTMLElement | null>;
  /** The stage's size. */
  room?: Size;
  /** A picture is on the stage, and presses on it are for looking at it. */
  active: boolean;
  /** Set when a press became a drag; whoever hears of a press clears it. */
  moved: RefObject<boolean>;
}

/** How the picture on the stage is looked at. */
export interface View {
  state: ViewState;
  /** The picture's size before any zoom, once it is known. */
  size?: Size;
  active: boolean;
  /** Zooms about a point of the window; a large picture up to its own size. */
  zoomAt(scale: number, x: number, y: number, phase?: ViewState["phase"], most?: number): void;
  zoomCenter(factor: number): void;
  pan(x: number, y: number, phase?: ViewState["phase"]): void;
  reset(): void;
  /** Another picture comes, or another way of looking. */
  begin(): void;
  measure(natural: Size): void;
  on: {
    onClick(event: MouseEvent): void;
    onPointerDown(event: PointerEvent): void;
    onPointerMove(event: PointerEvent): void;
    onPointerUp(event: PointerEvent): void;
    onPointerCancel(event: PointerEvent): void;
  };
}

export function useView({ stage, room, active, moved }: Setting): View {
  const [state, setState] = useState(still);
  const [natural, setNatural] = useState<Size>();
  const drag = useRef<{ pointer: number; from: [number, number]; at: ViewState } | undefined>(undefined);

  // The fitted size never exceeds the natural one. In a room of 1000 by 616 the margins leave 888
  // by 600, so a picture of 1776 by 900 gets min(1, 0.5, 0.67) = 0.5. The value 0 means that a
  // size is still unknown, and no box exists then.
  const fits =
    natural && room
      ? Math.min(
          1,
          (room.width - 2 * aside(room.width)) / natural.width,
          (room.height - 2 * above) / natural.height,
        )
      : 0;
  const size =
    natural && fits > 0 ? { width: natural.width * fits, height: natural.height * fits } : undefined;
  const box = size && room && { picture: size, stage: room };

  // A picture fitted at 0.1 may go to scale 10, its own size; one fitted at 0.5 would need only 2,
  // so `MAX` applies.
  const largest = fits > 0 ? Math.max(MAX, 1 / fits) : MAX;

  const zoomAt: View["zoomAt"] = (scale, x, y, phase = "idle", most = largest) => {
    if (!active || !box || !stage.current) return;
    const { left, top, width, height } = stage.current.getBoundingClientRect();
    // `zoomTo` wants the distance from the stage's middle, not from its corner.
    const from = { x: x - left - width / 2, y: y - top - height / 2 };
    // The phase comes last because `zoomTo` returns its own, "idle".
    setState((before) => ({ ...zoomTo(before, scale, from, box, most), phase }));
  };
  const zoomCenter = (factor: number) => {
    if (!active || !box) return;
    setState((before) => ({
      ...zoomTo(before, before.scale * factor, { x: 0, y: 0 }, box, largest),
      phase: "animated",
    }));
  };
  // Adds to the latest state, so several calls before a render add up.
  const pan: View["pan"] = (x, y, phase = "idle") => {
    if (box)
      setState((before) => ({ ...before, ...bound(before.x + x, before.y + y, before.scale, box), phase }));
  };
  const reset = () => setState({ ...still, phase: "animated" });

  // Serves both up and cancel, and ends only the press that it belongs to.
  const release = ({ pointerId }: PointerEvent) => {
    if (drag.current?.pointer !== pointerId) return;
    drag.current = undefined;
    setState((before) => ({ ...before, phase: "idle" }));
  };
  return {
    state,
    size,
    active,
    zoomAt,
    zoomCenter,
    pan,
    reset,
    begin() {
      // Jumps back without easing, unlike `reset`. The measured size stays until `measure` is
      // called.
      setState(still);
    },
    measure: setNatural,
    on: {
      onClick({ button, altKey, clientX, clientY }) {
        if (button !== 0 || moved.current) return;
        if (altKey) zoomAt(state.scale / clickZoom, clientX, clientY, "animated");
        else if (state.scale >= MAX) reset();
        else zoomAt(state.scale * clickZoom, clientX, clientY, "animated", MAX);
      },
      onPointerDown(event) {
        if (event.button !== 0) return;
        // Stored even at scale 1, where nothing pans, because the move handler still has to notice
        // a drag.
        drag.current = { pointer: event.pointerId, from: [event.clientX, event.clientY], at: state };
        if (state.scale === 1) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        setState((before) => ({ ...before, phase: "panning" }));
      },
      onPointerMove({ pointerId, clientX, clientY }) {
        if (drag.current?.pointer !== pointerId) return;
        const { from, at } = drag.current;
        const [x, y] = [clientX - from[0], clientY - from[1]];
        if (Math.hypot(x, y) > moves) moved.current = true;
        // Works from the state at the press plus the whole distance travelled. Pushing past a
        // bound therefore does not build up an error, and the picture returns with the pointer.
        if (at.scale > 1 && box)
          setState({ scale: at.scale, ...bound(at.x + x, at.y + y, at.scale, box), phase: "panning" });
      },
      onPointerUp: release,
      onPointerCancel: release,
    },
  };
}
