import { loadTrails } from "./approvals.ts";
import type { Storage } from "./core.ts";
import { loadDrafts, loadPrefs, loadSeen } from "./saved.ts";
import type { Snapshot } from "./snapshot.ts";
import type { Quote, StoreState } from "./state.ts";

/** What a window knows before its first word with the shell. */
export function firstState(storage: Pick<Storage, "getItem">, last?: Snapshot): StoreState {
  const saved = Object.entries(loadDrafts(storage));
  return {
    link: { phase: "connecting" },
    bots: last?.bots ?? [],
    defaultId: last?.defaultId,
    selection: last?.selection ?? last?.defaultId,
    listed: false,
    lines: last?.lines ?? {},
    loaded: {},
    live: {},
    faults: {},
    failures: {},
    settled: {},
    profiles: {},
    drafts: Object.fromEntries(saved.map(([chat, { text }]) => [chat, text])),
    replying: Object.fromEntries(
      saved.flatMap(([chat, { reply }]): [string, Quote][] => (reply ? [[chat, reply]] : [])),
    ),
    hiddenLines: {},
    pinned: {},
    rewriting: {},
    seeds: {},
    routines: {},
    checkIns: {},
    artifacts: {},
    cloud: { state: "unknown" },
    seen: loadSeen(storage),
    threads: {},
    threadLines: {},
    approvals: [],
    trails: loadTrails(storage),
    node: "off",
    prefs: loadPrefs(storage),
  };
}
