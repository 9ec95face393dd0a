import { type Collision, type CollisionDetection, pointerWithin, type UniqueIdentifier } from "@dnd-kit/core";

// Zones are "pins", "loose" or "group:<id>"; what is dragged and dropped on are entries and zones.

const entryMark = "bot:";
const groupMark = "group:";

export const entryKey = (id: string): string => entryMark + id;
export const zoneKey = (zone: string): string => `zone:${zone}`;
export const zoneOf = (section: string): string => (section === "loose" ? section : groupMark + section);

/** The section that a zone stands for, as the store names it. */
export const sectionOf = (zone: string): string =>
  zone.startsWith(groupMark) ? zone.slice(groupMark.length) : zone;

const isEntry = (key: UniqueIdentifier): boolean => String(key).startsWith(entryMark);

export const botOf = (key: UniqueIdentifier): string =>
  isEntry(key) ? String(key).slice(entryMark.length) : String(key);

/**
 * Aims at the entry under the pointer; between entries at the nearest one of the list that the dragged entry stands
 * in now, but at the whole of any other section.
 */
export const aimFrom =
  (home: string | undefined): CollisionDetection =>
  (args) => {
    const under = pointerWithin(args);
    const entry = under.find(({ id }) => isEntry(id));
    const target = entry ?? under[0];
    const { pointerCoordinates: pointer, droppableContainers, droppableRects } = args;
    if (!target || !pointer) return [];
    const zone = zoneUnder(target);
    if (entry || zone !== home) return [target];
    let nearest: Collision = target;
    let least = Number.POSITIVE_INFINITY;
    for (const container of droppableContainers) {
      const box = droppableRects.get(container.id);
      if (!box || !isEntry(container.id) || container.data.current?.zone !== home) continue;
      const away = Math.hypot(box.left + box.width / 2 - pointer.x, box.top + box.height / 2 - pointer.y);
      if (away >= least) continue;
      least = away;
      nearest = { id: container.id, data: { droppableContainer: container } };
    }
    return [nearest];
  };

const zoneUnder = ({ data }: Collision): string | undefined => data?.droppableContainer?.data.current?.zone;

export interface Drop {
  id: string;
  /** The zone that the drag began in. */
  origin: string;
  /** The zone that it ended over. */
  zone: string;
  /** The entry that it ended over. */
  onto?: string;
  /** The pins with the dragged entry among them, when it was none of them. */
  staging?: readonly string[];
  /** What stands in the origin's list. */
  list: readonly string[];
}

/** Where a dropped entry goes: before another entry of the zone, or last; nothing when it stays. */
export function landing({
  id,
  origin,
  zone,
  onto,
  staging,
  list,
}: Drop): { zone: string; before?: string } | undefined {
  if (staging && zone === "pins") {
    const rest = staging.filter((other) => other !== id);
    const now = onto === undefined ? rest.length : staging.indexOf(onto);
    return { zone, before: rest[now < 0 ? staging.indexOf(id) : now] };
  }
  if (onto === id) return undefined;
  if (zone !== origin || onto === undefined) return { zone, before: onto };
  const down = list.indexOf(onto) > list.indexOf(id);
  return { zone, before: down ? list[list.indexOf(onto) + 1] : onto };
}
