import { isRecord, number, type Raw, record, records, text } from "../../../shared/read.ts";
import { readJson, write } from "../page/page.ts";
import type { Storage } from "./core.ts";
import type { Layout, Prefs, Quote, StoreState } from "./state.ts";

// What the windows of this device keep together in local storage. Each writes only what it changed itself.

type Readable = Pick<Storage, "getItem">;
type Writable = Pick<Storage, "getItem" | "setItem">;

const prefsKey = "halvex.prefs";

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

export function loadPrefs(storage: Readable): Prefs {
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
export const keepPrefs = (storage: Writable, change: Partial<Prefs>): boolean =>
  write(storage, prefsKey, JSON.stringify({ ...record(readJson(storage, prefsKey)), ...change }));

const seenKey = "halvex.seen";
const draftsKey = "halvex.drafts";

/** Chat id to the last line seen there, or "start". */
export const loadSeen = (storage: Readable): Record<string, string> =>
  Object.fromEntries(
    Object.entries(record(readJson(storage, seenKey))).filter(
      (entry): entry is [string, string] => typeof entry[1] === "string",
    ),
  );

export const keepSeen = (storage: Writable, chat: string, line: string): boolean =>
  write(storage, seenKey, JSON.stringify({ ...record(readJson(storage, seenKey)), [chat]: line }));

/** What another window has changed for this one too by writing that key. The layout comes from the gateway. */
export function sharedUnder(storage: Readable, key: string, { prefs }: StoreState): Partial<StoreState> {
  if (key === seenKey) return { seen: loadSeen(storage) };
  if (key !== prefsKey) return {};
  const { theme, notify, sendOnMod } = loadPrefs(storage);
  return { prefs: { ...prefs, theme, notify, sendOnMod } };
}

export interface SavedDraft {
  text: string;
  reply?: Quote;
  /** When it was written. */
  t: number;
}

/** A quote from outside, which may name no line. */
export function quoteFrom(raw: unknown): Quote | undefined {
  const { id, text: words } = record(raw);
  return typeof words === "string" ? { id: typeof id === "string" ? id : "", text: words } : undefined;
}

/** What stood in the composers, by chat id. */
export const loadDrafts = (storage: Readable): Record<string, SavedDraft> =>
  Object.fromEntries(
    Object.entries(record(readJson(storage, draftsKey))).flatMap(([chat, raw]) => {
      if (!isRecord(raw)) return [];
      const reply = quoteFrom(raw.reply);
      const draft: SavedDraft = {
        text: typeof raw.text === "string" ? raw.text : "",
        t: number(raw.t) ?? 0,
        ...(reply && { reply }),
      };
      return [[chat, draft]];
    }),
  );

/** An empty draft leaves nothing behind. */
export function keepDraft(storage: Writable, chat: string, draft: SavedDraft): boolean {
  const { [chat]: _, ...others } = record(readJson(storage, draftsKey));
  const holds = draft.text.trim() !== "" || draft.reply !== undefined;
  return write(storage, draftsKey, JSON.stringify(holds ? { ...others, [chat]: draft } : others));
}
