import type { Size } from "../kit/size.ts";
// How a picture lies on its stage: moved from the middle in pixels, and enlarged about its own.

export interface ViewState {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
  /** Changes show at once, ease, or follow a drag. */
  readonly phase: "idle" | "animated" | "panning";
}

const MIN = 1;
export const MAX = 5;

export const still: ViewState = { scale: MIN, x: 0, y: 0, phase: "idle" };

export const isNarrow = (width: number): boolean => width < 600;

/** The room that an item leaves at either side; a narrow stage has none to give away. */
export const aside = (width: number): number => (isNarrow(width) ? 12 : 56);

const clampTo = (value: number, low: number, high: number): number => Math.min(high, Math.max(low, value));

/** A place in a ring of that many; 0 for an empty one. */
export const wrap = (value: number, total: number): number =>
  total > 0 ? ((value % total) + total) % total : 0;

/** What the picture's size is before any zoom, and the room that it has. */
interface Box {
  readonly picture: Size;
  readonly stage: Size;
}

/** No edge of an enlarged picture comes inside the stage; one that fits stays in the middle. */
export function bound(
  x: number,
  y: number,
  scale: number,
  { picture, stage }: Box,
): { x: number; y: number } {
  const room = (side: "width" | "height") => Math.max(0, (picture[side] * scale - stage[side]) / 2);
  return { x: clampTo(x, -room("width"), room("width")), y: clampTo(y, -room("height"), room("height")) };
}

/** Enlarges to a scale and keeps what lies at that distance from the stage's middle in its place. */
export function zoomTo(
  view: ViewState,
  target: number,
  from: { x: number; y: number },
  box: Box,
  most = MAX,
): ViewState {
  const scale = clampTo(target, MIN, most);
  if (scale === MIN) return still;
  const ratio = scale / view.scale;
  const at = bound(from.x - ratio * (from.x - view.x), from.y - ratio * (from.y - view.y), scale, box);
  return { scale, ...at, phase: "idle" };
}
