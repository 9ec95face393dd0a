import {
  flag,
  given,
  many,
  number,
  record,
  shape,
  string,
  texts,
  upTo,
  written,
} from "../../../shared/read.ts";
import { type KeyStorage, readJson, write } from "../surroundings/surroundings.ts";

/** The section of the entries that stand in no group. */
export const loose = "loose";

/** No person arranges more, and more than that would keep the page from drawing anything. */
const most = { entries: 2000, groups: 200 };

const once = (value: unknown): string[] => [...new Set(texts(value))].slice(0, most.entries);

const readGroup = shape({
  id: string,
  name: upTo(24),
  bots: once,
  /** Kept on this device. */
  folded: given(flag),
});

export type SidebarGroup = ReturnType<typeof readGroup>;

const listed = (value: unknown): string[] | undefined => (Array.isArray(value) ? once(value) : undefined);

/** Each once. None may take the place of the chats that stand in no group. */
function groupsIn(value: readonly unknown[]): SidebarGroup[] {
  const named = value.filter((one) => (written(record(one).id) ?? loose) !== loose);
  return [...new Map(many(readGroup, most.groups)(named).map((group) => [group.id, group])).values()];
}

const layout = {
  pins: listed,
  hidden: listed,
  groups: (value: unknown) => (Array.isArray(value) ? groupsIn(value) : undefined),
  order: listed,
  looseAt: number,
};

/** How the sidebar is arranged; it follows the person from one computer to the next. */
export const layoutOf = shape(layout);

export type Layout = ReturnType<typeof layoutOf>;

const readPrefs = shape({
  theme: (value): "system" | "light" | "dark" => (value === "light" || value === "dark" ? value : "system"),
  notify: (value) => value !== false,
  compact: flag,
  sendOnMod: flag,
  ...layout,
  sideWidth: number,
  asideWidth: number,
  threadWidth: number,
});

export type Prefs = ReturnType<typeof readPrefs>;

const prefsKey = "halvex.prefs";

export const holdsPrefs = (key: string): boolean => key === prefsKey;

export const loadPrefs = (storage: Pick<KeyStorage, "getItem">): Prefs =>
  readPrefs(readJson(storage, prefsKey));

/** Whatever else stands there stays. */
export const keepPrefs = (
  storage: Pick<KeyStorage, "getItem" | "setItem">,
  change: Partial<Prefs>,
): boolean => write(storage, prefsKey, JSON.stringify({ ...record(readJson(storage, prefsKey)), ...change }));
