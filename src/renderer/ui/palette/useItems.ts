/*
 * Turns the typed text into the one list that is shown. Fixed items are matched against the text,
 * and messages are added once something is typed: the gateway's hits if there are usable ones,
 * otherwise lines that the window has loaded. In the end all are sorted into groups.
 */
import { useMemo } from "react";
import { isOwner } from "../../../shared/link.ts";
import { rosterOf } from "../../app/model/bots.ts";
import type { OnPanel } from "../../app/panel.ts";
import { useStore } from "../../app/store/store.ts";
import { fixedItems, type Group, hitItems, loadedItems, matching, type PaletteItem } from "./items.ts";
import { useGatewaySearch, useLoadedSearch } from "./search.ts";
import { fold } from "./text.ts";

const order: readonly Group[] = ["Bot", "操作", "设置", "消息"];

/** What fits the text, group by group; messages come from the window until the gateway has found some. */
export function useItems(text: string, words: readonly string[], onPanel: OnPanel) {
  const [shown, store] = useStore(({ bots, link, prefs }) => ({
    bots,
    ready: link.phase === "ready",
    guest: !isOwner(link),
    theme: prefs.theme,
  }));
  const query = text.trim();
  const typed = query !== "";
  const { answer, searching, alone } = useGatewaySearch(query);
  const hits = useMemo(() => {
    // An answer to this very query counts even when it is empty: an empty list is truthy, so the
    // loaded lines are not searched then.
    if (answer?.query === query) return answer.hits;
    // Whoever types on must not be led to what the words before had found.
    const still = answer?.hits.filter(({ snippet }) => words.every((word) => fold(snippet).includes(word)));
    // With nothing left that fits, undefined rather than an empty list hands over to the loaded
    // lines.
    return still?.length ? still : undefined;
  }, [answer, query, words]);
  const loaded = useLoadedSearch(words, typed && !hits);
  const fixed = useMemo(() => fixedItems(shown, store, onPanel), [shown, store, onPanel]);
  const messages = useMemo(() => {
    const roster = rosterOf(shown.bots);
    return hits ? hitItems(hits, roster, store.snapshot(), store) : loadedItems(loaded, roster, store);
  }, [hits, loaded, shown.bots, store]);
  const items = useMemo((): PaletteItem[] => {
    const found = matching(typed ? [...fixed.always, ...fixed.searched] : fixed.always, text);
    const all = typed ? [...found, ...messages] : found;
    // Within a group the items keep the order they came in.
    return order.flatMap((group) => all.filter((item) => item.group === group));
  }, [fixed, messages, text, typed]);
  return { items, searching, alone, many: answer?.truncated === true && answer.hits.length >= 15 };
}
