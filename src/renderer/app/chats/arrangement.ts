import type { Bot } from "../model/bots.ts";
import { equal } from "../model/same.ts";
import { type Layout, loose } from "./prefs.ts";

// How the sidebar is arranged: each function answers what of the layout changes.

/** A section, or the id of a group. */
export type Zone = "pins" | "loose" | (string & {});

/** The layout, and the entries that there are. */
export interface Arranged {
  bots: readonly Bot[];
  defaultId?: string;
  prefs: Layout;
}

const without = (ids: readonly string[], id: string): string[] => ids.filter((other) => other !== id);

function inserted(ids: readonly string[], id: string, before?: string): string[] {
  const others = without(ids, id);
  const at = before === undefined ? -1 : others.indexOf(before);
  return others.toSpliced(at < 0 ? others.length : at, 0, id);
}

/** The person's pins, or the primary Bot alone. */
export const pinsOf = ({ prefs, bots, defaultId }: Arranged): string[] =>
  (prefs.pins ?? (defaultId === undefined ? [] : [defaultId])).filter((pin) =>
    bots.some(({ id }) => id === pin),
  );

/** In the person's order; what that does not name comes last, as it came. */
export function ranked<T extends { id: string }>(list: readonly T[], order: readonly string[] = []): T[] {
  const places = new Map(order.map((id, place) => [id, place]));
  const placeOf = ({ id }: T) => places.get(id) ?? order.length;
  return [...list].sort((one, other) => placeOf(one) - placeOf(other));
}

export function sectionsOf({ groups = [], looseAt = groups.length }: Layout): string[] {
  const ids = groups.map(({ id }) => id);
  return ids.toSpliced(Math.max(0, looseAt), 0, loose);
}

/** Takes an entry from where it stands, and puts it into a zone; without one it stands in no group from then on. */
export function placed(arranged: Arranged, id: string, zone?: Zone, before?: string): Layout {
  const { groups = [], order } = arranged.prefs;
  const pins = without(pinsOf(arranged), id);
  const change: Layout = {
    pins: zone === "pins" ? inserted(pins, id, before) : pins,
    groups: groups.map((group) => ({
      ...group,
      bots: group.id === zone ? inserted(group.bots, id, before) : without(group.bots, id),
    })),
  };
  if (zone !== loose) return change;
  const all = ranked(arranged.bots, order).map((bot) => bot.id);
  return { ...change, order: inserted(all, id, before) };
}

export function pinToggled(arranged: Arranged, id: string): Layout {
  const pins = pinsOf(arranged);
  return pins.includes(id) ? { pins: without(pins, id) } : placed(arranged, id, "pins");
}

/** Swaps a section with the one so many places away. */
export function sectionShifted(layout: Layout, section: string, delta: number): Layout {
  const sections = sectionsOf(layout);
  const at = sections.indexOf(section);
  const other = sections[at + delta];
  if (at < 0 || other === undefined) return {};
  const next = sections.with(at, other).with(at + delta, section);
  return {
    groups: next.flatMap((id) => layout.groups?.find((group) => group.id === id) ?? []),
    looseAt: next.indexOf(loose),
  };
}

export function groupAdded({ groups = [] }: Layout, id: string, usual = "新建分组"): Layout {
  const taken = new Set(groups.map(({ name }) => name));
  let name = usual;
  for (let number = 2; taken.has(name); number++) name = `${usual} ${number}`;
  return { groups: [...groups, { id, name, bots: [] }] };
}

/** What stood in the group stands in none from then on. */
export const groupDeleted = (layout: Layout, group: string): Layout => ({
  groups: layout.groups?.filter(({ id }) => id !== group),
  looseAt: without(sectionsOf(layout), group).indexOf(loose),
});

/** The pins after another Bot has taken the primary one's place. */
export function primaryChanged(arranged: Arranged, id: string): Layout {
  const pins = pinsOf(arranged).map((pin) => (pin === arranged.defaultId ? id : pin));
  return { pins: [...new Set(pins.includes(id) ? pins : [id, ...pins])] };
}

/** The most entries that stand in the same order as before. */
function steady(before: readonly string[], now: readonly string[]): string[] {
  const places = new Map(before.map((id, at) => [id, at]));
  let longest: { place: number; ids: string[] } = { place: -1, ids: [] };
  const runs = [longest];
  for (const id of now) {
    const place = places.get(id);
    if (place === undefined) continue;
    const fits = runs.filter((run) => run.place < place);
    const { ids } = fits.reduce((one, other) => (other.ids.length > one.ids.length ? other : one));
    const run = { place, ids: [...ids, id] };
    runs.push(run);
    if (run.ids.length > longest.ids.length) longest = run;
  }
  return longest.ids;
}

/** What was moved, added or taken away between the two. */
function moved(before: readonly string[] = [], now: readonly string[] = []): Set<string> {
  const stays = new Set(steady(before, now));
  return new Set([...before, ...now].filter((id) => !stays.has(id)));
}

/** Moves the same entries in another list, each behind the one that it stands behind `now`. */
function movedAlike(
  now: readonly string[],
  ids: ReadonlySet<string>,
  there: readonly string[] = [],
): string[] {
  const list = there.filter((id) => !ids.has(id));
  now.forEach((id, at) => {
    const behind = at === 0 ? 0 : list.indexOf(now[at - 1]!) + 1;
    if (ids.has(id)) list.splice(at > 0 && behind === 0 ? list.length : behind, 0, id);
  });
  return list;
}

/** What has become `there` of the arrangement before, with all that was changed `here` meanwhile. */
export function joined(before: Layout, here: Layout, there: Layout): Layout {
  if (equal(here, before)) return there;
  if (equal(there, before)) return { ...here, pins: here.pins ?? there.pins };
  const alike = (name: "hidden" | "order") =>
    here[name] && movedAlike(here[name], moved(before[name], here[name]), there[name]);
  const groupsOf = (layout: Layout) => new Map(layout.groups?.map((group) => [group.id, group]));
  const [old, own, other] = [groupsOf(before), groupsOf(here), groupsOf(there)];

  // An entry that was moved here stands nowhere else.
  const entries = moved(before.pins, here.pins ?? before.pins);
  for (const id of new Set([...old.keys(), ...own.keys()]))
    for (const entry of moved(old.get(id)?.bots, own.get(id)?.bots)) entries.add(entry);

  const sections = movedAlike(
    sectionsOf(here),
    moved(sectionsOf(before), sectionsOf(here)),
    sectionsOf(there),
  );
  const groups = sections.flatMap((id) => {
    const [group, mine] = [other.get(id) ?? own.get(id), own.get(id)];
    if (!group) return [];
    const name = mine && mine.name !== old.get(id)?.name ? mine.name : group.name;
    const bots = movedAlike(mine?.bots ?? [], entries, other.get(id)?.bots);
    return { id, name, bots };
  });
  return {
    pins: here.pins ? movedAlike(here.pins, entries, there.pins) : there.pins,
    hidden: alike("hidden") ?? there.hidden,
    order: alike("order") ?? there.order,
    groups,
    looseAt: (here.looseAt ?? there.looseAt) === undefined ? undefined : sections.indexOf(loose),
  };
}
