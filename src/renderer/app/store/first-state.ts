import { loadDrafts } from "../chats/drafts.ts";
import { loadPrefs } from "../chats/prefs.ts";
import type { Snapshot } from "../chats/snapshot.ts";
import { loadTrails } from "../chats/trails.ts";
import { idOf } from "../model/session-keys.ts";
import type { Storage } from "./core.ts";
import { loadMarks, loadSeen } from "./saved.ts";
import type { Quote, StoreState } from "./state.ts";
import { loadTold } from "./told.ts";

/** What a window knows of a gateway that it has not heard from yet. */
export const unheard = {
  bots: [],
  defaultId: undefined,
  selection: undefined,
  listed: false,
  lines: {},
  loaded: {},
  live: {},
  faults: {},
  failures: {},
  settled: {},
  profiles: {},
  replying: {},
  hiddenLines: {},
  pinned: {},
  rewriting: {},
  cutting: {},
  threads: {},
  threadLines: {},
  threadNews: {},
  awaited: {},
  missed: {},
  unanswered: {},
  visits: {},
  thread: undefined,
  threadAt: undefined,
  approvals: [],
  entry: undefined,
  watching: undefined,
  reveal: undefined,
  peeking: undefined,
} satisfies Partial<StoreState>;

/** What a window knows before its first word with the shell. */
export function firstState(storage: Storage, last?: Snapshot): StoreState {
  const ends = Object.entries(last?.lines ?? {});
  const saved = Object.entries(loadDrafts(storage));
  return {
    ...unheard,
    link: { phase: "connecting" },
    bots: last?.bots ?? [],
    defaultId: last?.defaultId,
    selection: last?.selection ?? last?.defaultId,
    lines: Object.fromEntries(ends.filter(([id]) => idOf(id) === undefined)),
    threads: Object.fromEntries((last?.threads ?? []).map((thread) => [thread.key, thread])),
    threadLines: Object.fromEntries(ends.filter(([id]) => idOf(id) !== undefined)),
    drafts: Object.fromEntries(saved.map(([chat, { text }]) => [chat, text])),
    replying: Object.fromEntries(
      saved.flatMap(([chat, { reply }]): [string, Quote][] => (reply ? [[chat, reply]] : [])),
    ),
    ...loadMarks(storage),
    ...loadTold(storage),
    seeds: {},
    attached: {},
    seen: loadSeen(storage),
    trails: loadTrails(storage),
    node: "off",
    prefs: loadPrefs(storage),
  };
}
