import { entriesUnder, removeUnder, write } from "../surroundings/surroundings.ts";
import type { Core, Storage } from "./core.ts";
import type { StoreState } from "./state.ts";

// What came while the person was elsewhere is told until they have looked, also by the next window.

const prefixes = {
  threadNews: "halvex.news.",
  awaited: "halvex.awaited.",
  missed: "halvex.missed.",
  unanswered: "halvex.unanswered.",
} as const;

type Table = keyof typeof prefixes;
type Told = Pick<StoreState, Table>;

const tables = Object.keys(prefixes) as Table[];

const tableIn = (storage: Storage, table: Table): Record<string, string> =>
  Object.fromEntries(
    entriesUnder(storage, prefixes[table]).flatMap(([key, words]) =>
      typeof words === "string" ? [[key, words]] : [],
    ),
  );

export const loadTold = (storage: Storage): Told =>
  Object.fromEntries(tables.map((table) => [table, tableIn(storage, table)])) as Told;

/** What another window has changed of it by writing that key. */
export function toldUnder(storage: Storage, key: string): Partial<Told> {
  const table = tables.find((name) => key.startsWith(prefixes[name]));
  return table ? { [table]: tableIn(storage, table) } : {};
}

/** Tells this, or without words nothing any more. */
export function tellLater(
  { storage, snapshot, patch }: Core,
  table: Table,
  key: string,
  words?: string,
): void {
  const { [key]: before, ...others } = snapshot()[table];
  if (before === words) return;
  patch({ [table]: words === undefined ? others : { ...others, [key]: words } });
  if (words === undefined) storage.removeItem(prefixes[table] + key);
  else write(storage, prefixes[table] + key, JSON.stringify(words));
}

/** Tells it unless the person sees it come: they look at that chat. */
export function tellAway(core: Core, table: Table, chat: string, words: string): void {
  const seen = core.snapshot().selection === chat && core.view.focused();
  if (!seen && !core.quiet) tellLater(core, table, chat, words);
}

/** The gateway was left. */
export function dropTold(storage: Storage): void {
  for (const table of tables) removeUnder(storage, prefixes[table]);
}
