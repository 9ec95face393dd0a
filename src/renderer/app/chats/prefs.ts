import { number, type Raw, record, records, text } from "../../../shared/read.ts";
import { type KeyStorage, readJson, write } from "../surroundings/surroundings.ts";

export interface SidebarGroup {
  id: string;
  name: string;
  bots: string[];
  /** Kept on this device. */
  folded?: boolean;
}

/** How the sidebar is arranged; it follows the person from one computer to the next. */
export interface Layout {
  pins?: string[];
  hidden?: string[];
  groups?: SidebarGroup[];
  order?: string[];
  looseAt?: number;
}

export interface Prefs extends Layout {
  theme: "system" | "light" | "dark";
  notify: boolean;
  compact: boolean;
  sendOnMod: boolean;
  sideWidth?: number;
  asideWidth?: number;
  threadWidth?: number;
}

const prefsKey = "halvex.prefs";
/** Whether the gateway knows how the sidebar is arranged here. */
export const arrangedKey = "halvex.arranged";

export const holdsPrefs = (key: string): boolean => key === prefsKey;

const texts = (value: unknown): string[] | undefined =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === "string") : undefined;

/** The members that a record holds; absent ones stay absent. */
const held = <T extends object>(members: T): Partial<T> =>
  Object.fromEntries(Object.entries(members).filter(([, value]) => value !== undefined)) as Partial<T>;

/** A sidebar layout from outside. */
export const layoutOf = ({ pins, hidden, groups, order, looseAt }: Raw): Layout =>
  held({
    pins: texts(pins),
    hidden: texts(hidden),
    groups: Array.isArray(groups)
      ? records(groups).flatMap(({ id, name, bots, folded }) =>
          typeof id === "string"
            ? { id, name: text(name, 24), bots: texts(bots) ?? [], ...(folded === true && { folded }) }
            : [],
        )
      : undefined,
    order: texts(order),
    looseAt: number(looseAt),
  });

const flag = (value: unknown, usual: boolean): boolean => (typeof value === "boolean" ? value : usual);

export function loadPrefs(storage: Pick<KeyStorage, "getItem">): Prefs {
  const raw = record(readJson(storage, prefsKey));
  return {
    theme: raw.theme === "light" || raw.theme === "dark" ? raw.theme : "system",
    notify: flag(raw.notify, true),
    compact: flag(raw.compact, false),
    sendOnMod: flag(raw.sendOnMod, false),
    ...layoutOf(raw),
    ...held({
      sideWidth: number(raw.sideWidth),
      asideWidth: number(raw.asideWidth),
      threadWidth: number(raw.threadWidth),
    }),
  };
}

/** Whatever else stands there stays. */
export const keepPrefs = (
  storage: Pick<KeyStorage, "getItem" | "setItem">,
  change: Partial<Prefs>,
): boolean => write(storage, prefsKey, JSON.stringify({ ...record(readJson(storage, prefsKey)), ...change }));
