import type { Bot } from "../model/bots.ts";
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
