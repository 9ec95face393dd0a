import { useCallback } from "react";
import type { LiveTurn } from "../model/live.ts";
import { idOf } from "../model/session-keys.ts";
import type { Store } from "./ops.ts";
import type { StoreState } from "./state.ts";
import { pageStore, useSelected } from "./store.ts";

/** What concerns more than one chat. */
const common = ["bots", "defaultId", "selection", "approvals"] as const;
const perChat = [
  "lines",
  "hiddenLines",
  "seen",
  "drafts",
  "settled",
  "failures",
  "missed",
  "unanswered",
] as const;

type Table = Readonly<Record<string, unknown>>;

function* changedIn(before: Table, now: Table): Iterable<string> {
  if (before === now) return;
  for (const key in now) if (now[key] !== before[key]) yield key;
  for (const key in before) if (!(key in now)) yield key;
}

/** The chats in which something changed; nothing when it may be any of them. */
export function changedChats(before: StoreState, now: StoreState): Set<string> | undefined {
  if (common.some((name) => before[name] !== now[name])) return undefined;
  // Whom an approval belongs to may depend on who is at work.
  if (before.live !== now.live && now.approvals.length > 0) return undefined;
  const chats = new Set(perChat.flatMap((name) => [...changedIn(before[name], now[name])]));
  for (const key of changedIn(before.threadNews, now.threadNews)) chats.add(idOf(key) ?? "");
  for (const key in now.threadNews) if (before.threads[key] !== now.threads[key]) chats.add(idOf(key) ?? "");
  const asides = [...changedIn(before.threadLines, now.threadLines)];
  // Whether a Bot still waits there also depends on how the thread is.
  if (before.threads !== now.threads)
    asides.push(...Object.keys(now.threadLines).filter((key) => before.threads[key] !== now.threads[key]));
  for (const key of asides) {
    const { bot = idOf(key) ?? "", room = bot } = now.threads[key] ?? before.threads[key] ?? {};
    chats.add(room);
  }
  for (const key of changedIn(before.live, now.live)) {
    chats.add(key.endsWith(":main") ? key.slice("agent:".length, -":main".length) : (idOf(key) ?? ""));
    for (const id of workersOf(before.live[key], now.live[key])) chats.add(id);
  }
  return chats;
}

/** Who began or ended work in a room. */
const workersOf = (before?: LiveTurn, now?: LiveTurn): readonly string[] =>
  before?.workers === now?.workers ? [] : [...(before?.workers ?? []), ...(now?.workers ?? [])];

type Listeners = Map<string, Set<() => void>>;

const watches = new WeakMap<Store, Listeners>();

function listenersOf(store: Store): Listeners {
  const known = watches.get(store);
  if (known) return known;
  const listeners: Listeners = new Map();
  watches.set(store, listeners);
  let last = store.snapshot();
  store.subscribe(() => {
    const before = last;
    last = store.snapshot();
    for (const id of changedChats(before, last) ?? [...listeners.keys()]) {
      for (const listener of [...(listeners.get(id) ?? [])]) listener();
    }
  });
  return listeners;
}

/**
 * What `select` takes from the state for one of many chats on the screen. It is asked only when the chat's lines,
 * marks, draft or reply changed, or something that concerns them all: a streamed word costs the other chats nothing.
 */
export function useChat<T>(id: string, select: (state: StoreState, store: Store) => T): T {
  const subscribe = useCallback(
    (listener: () => void) => {
      const all = listenersOf(pageStore());
      const own = all.get(id) ?? new Set();
      all.set(id, own.add(listener));
      return () => {
        own.delete(listener);
        if (own.size === 0 && all.get(id) === own) all.delete(id);
      };
    },
    [id],
  );
  return useSelected(subscribe, select);
}
