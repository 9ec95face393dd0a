import { type PricePin, project } from "./projection.ts";

/** Pins that would cover each other, around the middle of their points on the whole map. */
export interface PinGroup {
  ids: number[];
  x: number;
  y: number;
}

const near = 46;

/** The selected pin joins none of the groups before it. */
export function groupsOf(pins: readonly PricePin[], zoom: number, selected?: number): PinGroup[] {
  const groups: PinGroup[] = [];
  for (const pin of pins) {
    const point = project(pin, zoom);
    const group =
      pin.id === selected
        ? undefined
        : groups.find(({ x, y }) => Math.hypot(point.x - x, point.y - y) < near);
    if (!group) {
      groups.push({ ids: [pin.id], ...point });
      continue;
    }
    group.ids.push(pin.id);
    const count = group.ids.length;
    group.x += (point.x - group.x) / count;
    group.y += (point.y - group.y) / count;
  }
  return groups;
}
