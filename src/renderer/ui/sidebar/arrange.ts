import type { Bot } from "../../app/model/bots.ts";
import type { Store } from "../../app/store/ops.ts";
import type { SidebarGroup } from "../../app/store/state.ts";

/** The ungrouped entries, or one of the person's groups. */
export interface Section {
  /** "loose", or the group's id. */
  id: string;
  group?: SidebarGroup;
  members: readonly Bot[];
}

export interface Arrangement {
  pins: readonly string[];
  sections: readonly Section[];
}

/** What stands where: a pinned entry only as a tile, a hidden one nowhere. */
export function arrange(
  bots: readonly Bot[],
  hidden: readonly string[] = [],
  store: Pick<Store, "pinned" | "arrange" | "groups" | "sections">,
): Arrangement {
  const pins = store.pinned();
  if (bots.length === 0) return { pins, sections: [] };
  const away = new Set([...pins, ...hidden]);
  const shown = new Map(bots.filter(({ id }) => !away.has(id)).map((bot) => [bot.id, bot]));
  const groups = new Map(store.groups().map((group) => [group.id, group]));
  const grouped = new Set([...groups.values()].flatMap(({ bots }) => bots));
  const sections = store.sections().flatMap((id): Section[] => {
    const group = groups.get(id);
    if (group) return [{ id, group, members: group.bots.flatMap((member) => shown.get(member) ?? []) }];
    if (id !== "loose") return [];
    return [{ id, members: store.arrange([...shown.values()].filter((bot) => !grouped.has(bot.id))) }];
  });
  return { pins, sections };
}

/** The same with only so many rows as a first look shows. */
export function beginningOf({ pins, sections }: Arrangement, rows: number): Arrangement {
  let left = rows;
  const first = sections.map((section) => {
    if (section.group?.folded) return section;
    const members = section.members.slice(0, left);
    left -= members.length;
    return { ...section, members };
  });
  return { pins, sections: first };
}

/** The entries that a digit opens, in their order; what a folded group hides has none. */
export const withSlots = ({ pins, sections }: Arrangement): string[] =>
  [
    ...pins,
    ...sections.flatMap(({ group, members }) => (group?.folded ? [] : members.map(({ id }) => id))),
  ].slice(0, 9);
