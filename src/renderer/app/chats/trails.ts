import { number, records, text } from "../../../shared/read.ts";
import type { TrailEntry } from "../../../shared/records.ts";
import { withinBounds } from "../../../shared/trail.ts";
import { type PageStorage, readJson, write } from "../surroundings/surroundings.ts";

const trailKey = "halvex.trail";

export const loadTrails = (storage: Pick<PageStorage, "getItem">): TrailEntry[] =>
  records(readJson(storage, trailKey)).filter(
    (entry): entry is Record<string, unknown> & TrailEntry =>
      text(entry.id) !== "" && typeof entry.title === "string" && number(entry.at) !== undefined,
  );

/** The gateway names the calls: a second one of the same name must not stay untold. */
const trailName = ({ id, at }: Pick<TrailEntry, "id" | "at">): string => `${at} ${id}`;

/** The trail with that entry, kept as well. */
export function trailAdded(
  storage: Pick<PageStorage, "getItem" | "setItem">,
  trails: TrailEntry[],
  entry: TrailEntry,
): TrailEntry[] {
  if (trails.some((one) => trailName(one) === trailName(entry))) return trails;
  const added = [...trails, entry];
  const names = new Set(added.map(trailName));
  // Other windows write what was decided in them under the same key.
  const others = loadTrails(storage).filter((one) => !names.has(trailName(one)));
  const next = withinBounds([...others, ...added].sort((one, other) => one.at - other.at));
  write(storage, trailKey, JSON.stringify(next));
  return next;
}

export const dropTrails = (storage: Pick<PageStorage, "removeItem">): void => storage.removeItem(trailKey);
