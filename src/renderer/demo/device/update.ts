/*
 * Runs a small state machine for one release, from checking over downloading to ready, and back to
 * latest once installed. Each change goes through set, which replaces the state and pushes it, so
 * listeners and later reads agree. Time comes from the desk's clock alone.
 */
import { wait } from "../../../shared/clock.ts";
import type { UpdateState } from "../../../shared/records.ts";
import type { Desk, Members } from "../desk.ts";

const next = { version: "0.1.1", build: "261204.1000", notes: "修了几处小问题", size: 312_000_000 };

const hour = 3_600_000;

/** Finds, fetches and installs one made-up release. */
export function updateMembers({
  flags,
  clock,
  push,
}: Desk): Members<"update" | "checkUpdate" | "setUpdate" | "installUpdate"> {
  const now = clock.now();
  const base = { version: "0.1.0", build: "261203.1200", channel: "stable", auto: true } as const;
  let state: UpdateState =
    flags.get("update") === "ready"
      ? { ...base, phase: "ready", next, checkedAt: now }
      : { ...base, phase: "latest", checkedAt: now - hour };

  function set(change: Partial<UpdateState>): UpdateState {
    state = { ...state, ...change };
    push("updateChanged", state);
    return state;
  }

  function fetch(progress: number): void {
    // Each step is a tenth after 300 ms. Ten sums of 0.1 give 0.9999999999999999, so the eleventh
    // step ends the download, 3.3 seconds after its start.
    clock.after(300, () => {
      const more = progress + 0.1;
      if (more >= 1) {
        set({ phase: "ready", progress: undefined, checkedAt: clock.now() });
        return;
      }
      set({ progress: more });
      fetch(more);
    });
  }

  return {
    update: () => state,
    async checkUpdate() {
      set({ phase: "checking", error: undefined });
      await wait(clock, 800);
      // The state may have moved on during the wait. Of two overlapping checks, the later one
      // finds "downloading" here and starts no second download.
      if (state.phase === "checking") {
        set({ phase: "downloading", next, progress: 0 });
        fetch(0);
      }
      return state;
    },
    setUpdate: (change) => set(change ?? {}),
    installUpdate() {
      set({ phase: "latest", next: undefined, version: next.version, build: next.build });
    },
  };
}
