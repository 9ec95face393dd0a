import { useSyncExternalStore } from "react";
import { number, record, records, text, texts } from "../../../shared/read.ts";
import { isEmoji, type ReactionChip } from "../model/reactions.ts";
import { equal } from "../model/same.ts";
import { ofGateway } from "./gateway.ts";
import { kept } from "./kept.ts";
import {
  createSignal,
  type KeyStorage,
  readJson,
  type Surroundings,
  thisPage,
  write,
} from "./surroundings.ts";

/** One emoji on a line, and who put it there. */
export interface ReactionSummary {
  emoji: string;
  count: number;
  identities: { id: string; label?: string }[];
}

const tableKey = "halvex.reactions.native";
/** The form of earlier versions: the person's emojis alone. */
const olderKey = "halvex.reactions";
const recentKey = "halvex.reactions.recent";
const pinnedKey = "halvex.reactions.pinned";
const restMs = 400;
/** Of lines that are read again the gateway tells them anew. */
const mostStored = 2000;
const popMs = 2000;
export const usual = ["👍", "👎", "\u2764\uFE0F", "😂", "🎉"];

type Table = Readonly<Record<string, ReactionSummary[]>>;

const isBot = (id: string): boolean => id.startsWith("agent:");
const isPerson = ({ id }: { id: string }): boolean => !isBot(id);

export const reactionKey = (chat: string, line: string): string => `${chat}|${line}`;

/** More than that would bury the line. */
const mostOnLine = 50;

/** A list of summaries from outside. */
export const summariesOf = (value: unknown): ReactionSummary[] =>
  records(value)
    .flatMap((raw) => {
      const emoji = text(raw.emoji);
      const identities = records(raw.identities).flatMap(({ id, label }) =>
        typeof id === "string" ? { id, ...(typeof label === "string" && { label }) } : [],
      );
      return isEmoji(emoji) ? { emoji, count: number(raw.count) ?? identities.length, identities } : [];
    })
    .slice(0, mostOnLine);

/** The list once the person's emoji is this one, or none. */
export function withMine(summaries: readonly ReactionSummary[], emoji?: string): ReactionSummary[] {
  const me = { id: "me", label: "你" };
  const next = summaries.map((summary) => {
    const others = summary.identities.filter(({ id }) => isBot(id));
    return { ...summary, identities: summary.emoji === emoji ? [...others, me] : others };
  });
  if (emoji && !next.some((summary) => summary.emoji === emoji)) {
    next.push({ emoji, count: 1, identities: [me] });
  }
  return next
    .filter(({ identities }) => identities.length > 0)
    .map((summary) => ({ ...summary, count: summary.identities.length }));
}

/** What several messages that stand for one line were given, together. */
export function mergeSummaries(
  one: readonly ReactionSummary[],
  other: readonly ReactionSummary[],
): ReactionSummary[] {
  const merged = new Map<string, Map<string, ReactionSummary["identities"][number]>>();
  for (const { emoji, identities } of [...one, ...other]) {
    const known = merged.get(emoji) ?? new Map();
    for (const identity of identities) if (!known.has(identity.id)) known.set(identity.id, identity);
    merged.set(emoji, known);
  }
  return [...merged].map(([emoji, known]) => ({ emoji, count: known.size, identities: [...known.values()] }));
}

/** The favourites are the person's own; all else comes from the gateway again. */
export function createReactions({ storage, clock }: Surroundings, own: KeyStorage) {
  const signal = createSignal();
  let version = 0;
  let known: { table: Table; older: Readonly<Record<string, string[]>> } | undefined;
  /** Chats whose reactions the gateway has told: what a transcript says of the person's is older. */
  const told = new Set<string>();
  const isTold = (key: string) => told.has(key.slice(0, key.lastIndexOf("|")));
  const landed = new Map<string, number>();
  let writing: (() => void) | undefined;
  /** Read when a line is first drawn: a page shows something else before. */
  function tables() {
    known ??= {
      table: Object.fromEntries(
        Object.entries(record(readJson(storage, tableKey))).map(([key, value]) => [key, summariesOf(value)]),
      ),
      older: Object.fromEntries(
        Object.entries(record(readJson(storage, olderKey))).map(([key, value]) => [key, texts(value)]),
      ),
    };
    return known;
  }

  // Read anew each time, for other windows write them too.
  const favoritesIn = (key: string) => texts(readJson(own, key));

  function tell() {
    version++;
    signal.tell();
  }

  function setTable(next: Table) {
    tables().table = next;
    writing?.();
    writing = clock.after(restMs, () => {
      const latest = Object.fromEntries(Object.entries(next).slice(-mostStored));
      write(storage, tableKey, JSON.stringify(latest));
    });
    tell();
  }

  function setFavorites(key: string, next: string[]) {
    own.setItem(key, JSON.stringify(next));
    tell();
  }

  const summaries = (key: string): ReactionSummary[] => tables().table[key] ?? [];
  const recentList = () => favoritesIn(recentKey);
  const pinnedList = () => favoritesIn(pinnedKey);

  return {
    subscribe: signal.subscribe,
    version: () => version,
    summaries,
    recentList,
    pinnedList,

    /** What a line shows, for comparing. */
    shown: (key: string): unknown => tables().table[key] ?? tables().older[key],

    /** `live`: the person or the gateway changed it just now. */
    put(key: string, next: ReactionSummary[], live = false) {
      if (live) {
        const before = new Map(summaries(key).map(({ emoji, count }) => [emoji, count]));
        for (const { emoji, count } of next) {
          if (count > (before.get(emoji) ?? 0)) landed.set(`${key}|${emoji}`, clock.now());
        }
      }
      const { table, older } = tables();
      if (older[key]) {
        const { [key]: _, ...rest } = older;
        tables().older = rest;
        write(storage, olderKey, JSON.stringify(rest));
      }
      setTable({ ...table, [key]: next });
    },

    /** Replaces what a chat's lines show; a line whose reactions were taken away stays without. */
    putChat(chat: string, entries: Readonly<Record<string, ReactionSummary[]>>) {
      const { table } = tables();
      const kept = Object.entries(table).filter(
        ([key, value]) => value.length === 0 || !key.startsWith(reactionKey(chat, "")),
      );
      const loaded = Object.entries(entries)
        .filter(([, value]) => value.length > 0)
        .map(([line, value]): [string, ReactionSummary[]] => {
          const key = reactionKey(chat, line);
          const before = summaries(key);
          return [key, equal(before, value) ? before : value];
        });
      told.add(chat);
      const next = Object.fromEntries([...kept, ...loaded]);
      if (!equal(table, next)) setTable(next);
    },

    /** The lines are gone with their gateway; the person's favourites stay. */
    forget() {
      landed.clear();
      told.clear();
      tables().older = {};
      storage.removeItem(olderKey);
      setTable({});
    },

    /** The person's emoji on a line; `fallback` is the one that the transcript told of. */
    mineOf(key: string, fallback?: string): string | undefined {
      const { table, older } = tables();
      const own = table[key];
      if (own) return own.find(({ identities }) => identities.some(isPerson))?.emoji;
      return older[key]?.[0] ?? (isTold(key) ? undefined : fallback);
    },

    groups(key: string, fallback?: { emoji: string; mine: boolean }): ReactionChip[] {
      const { table, older } = tables();
      const own = table[key];
      if (own) {
        return own.map(({ emoji, count, identities }) => ({
          emoji,
          count,
          mine: identities.some(isPerson),
          names: identities.map(({ id, label }) => (isBot(id) ? (label ?? id.slice("agent:".length)) : "你")),
        }));
      }
      const earlier = older[key]?.[0];
      const past = fallback?.mine && isTold(key);
      const single = earlier ? { emoji: earlier, mine: true } : past ? undefined : fallback;
      return single ? [{ ...single, count: 1, names: [single.mine ? "你" : "Bot"] }] : [];
    },

    justLanded: (key: string, emoji: string): boolean =>
      clock.now() - (landed.get(`${key}|${emoji}`) ?? Number.NEGATIVE_INFINITY) < popMs,

    remember(emoji: string) {
      setFavorites(recentKey, [emoji, ...recentList().filter((other) => other !== emoji)].slice(0, 50));
    },

    togglePin(emoji: string) {
      const pins = pinnedList();
      const rest = pins.filter((other) => other !== emoji);
      setFavorites(pinnedKey, rest.length < pins.length ? rest : [emoji, ...pins].slice(0, 64));
    },

    /** The emojis of the quick bar. */
    barEmojis: (): string[] => [...new Set([...pinnedList(), ...recentList(), ...usual])].slice(0, 5),
  };
}

const page = createReactions(thisPage, kept);
ofGateway(page.forget);

export const { summaries, put, putChat, mineOf, groups, justLanded, remember } = page;

/** The emojis that the person likes to react with. */
export const favorites = {
  get: page.version,
  subscribe: page.subscribe,
  bar: page.barEmojis,
  pinned: page.pinnedList,
  recent: page.recentList,
  togglePin: page.togglePin,
};

/** Redraws when this line's reactions change. */
export const useReactions = (key: string): unknown =>
  useSyncExternalStore(page.subscribe, () => page.shown(key));
