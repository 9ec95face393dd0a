import { flag, given, many, number, record, shape, string, texts, upTo } from "../../../shared/read.ts";
import { type KeyStorage, readJson, write } from "../surroundings/surroundings.ts";

const readGroup = shape({
  id: string,
  name: upTo(24),
  bots: texts,
  /** Kept on this device. */
  folded: given(flag),
});

const listed = (value: unknown): string[] | undefined => (Array.isArray(value) ? texts(value) : undefined);

const layout = {
  pins: listed,
  hidden: listed,
  groups: (value: unknown) =>
    Array.isArray(value)
      ? many(readGroup)(value.filter((one) => typeof record(one).id === "string"))
      : undefined,
  order: listed,
  looseAt: number,
};

/** How the sidebar is arranged; it follows the person from one computer to the next. */
export const layoutOf = shape(layout);

export type Layout = ReturnType<typeof layoutOf>;
export type SidebarGroup = NonNullable<Layout["groups"]>[number];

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
