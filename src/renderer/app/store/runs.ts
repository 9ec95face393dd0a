import { wait } from "../../../shared/clock.ts";
import { type Raw, record, records } from "../../../shared/read.ts";
import { allSessions } from "../chats/sessions.ts";
import { askHistory } from "../chats/transcript-pages.ts";
import { brokenOff, faultOf } from "../model/faults.ts";
import { failureOf } from "../model/history.ts";
import { type LiveTurn, newTurn, nextChange, outlives, reduce, resumed, sameFace } from "../model/live.ts";
import { idOf, isThreadKey, keyOf } from "../model/session-keys.ts";
import type { History, Runs } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { isOpen } from "./outbox.ts";
import { fault as tell, unasked } from "./post.ts";
import type { StoreState } from "./state.ts";

type Live = StoreState["live"];

/** A run that another device or the gateway began counts as over when nothing was heard of it for so long. */
const outsideLasts = 600_000;
/** So long after its start a turn can be missing from the gateway's reports. */
const reportedAfter = 3000;
const transcriptSettles = 2000;
const silentFor = 120_000;
/** A face changes shortly after its time has come. */
const faceLag = 30;

export function createRuns(store: Core & History & Runs): Runs {
  const { clock, work } = store;
  /** By Bot: ends a run that this window did not begin. */
  const outside = new Map<string, () => void>();
  /** By session key: the turn whose end is being worked on. */
  const finishing = new Map<string, { started?: number; fault?: string }>();
  let checking = false;

  /** A clock that was set back makes nothing last for ever. */
  const ago = (time: number): number => Math.abs(clock.now() - time);

  const liveOf = (key: string): LiveTurn | undefined => store.snapshot().live[key];

  /** Puts a turn in the place of the session's, or takes that away. */
  const put = (key: string, turn?: LiveTurn, words = false): void =>
    store.patch(({ live }) => ({ live: withTurn(live, key, turn) }), words);

  function endOutside(id: string): void {
    outside.get(id)?.();
    outside.delete(id);
  }

  /** The gateway's word on whether a session still works; a session that it does not know of counts as alive. */
  async function idleSessions(): Promise<Set<unknown>> {
    const idle = ((await allSessions(store)) ?? []).filter(
      ({ hasActiveRun, status }) => !hasActiveRun && status !== "running" && status !== "queued",
    );
    return new Set(idle.map(({ key }) => key));
  }

  /** Why a run is over of whose end nothing was told, as when the gateway was started anew meanwhile. */
  async function whyOver(id: string, messages: readonly unknown[]): Promise<string> {
    if (failureOf(messages) !== "keep") return "";
    // The transcript may be about to show the answer.
    await wait(clock, transcriptSettles);
    const over = failureOf(await store.pull(id)) === "keep" && !work.activeRuns.get(keyOf(id))?.length;
    return over ? brokenOff : "";
  }

  store.on("read", ({ chat, idle, run }) => {
    store.resume(chat, run);
    if (!idle) return;
    work.activeRuns.delete(keyOf(chat));
    store.running(chat, false);
    store.settle(chat, false);
  });

  return {
    chat(id, key, data) {
      if (data.state === "delta") return store.feed(key, "chat", data);
      if (data.state !== "final" && data.state !== "aborted" && data.state !== "error") return;
      const fault = data.state === "error" ? faultOf(data) : "";
      const ended = typeof data.runId === "string" ? data.runId : undefined;
      if (!outlives(liveOf(key), ended, work.activeRuns.get(key))) {
        store.finish(id, key, fault, ended);
        return;
      }
      const waited = work.outbox.of(id).some(({ run }) => run === ended);
      if (data.state === "aborted" && waited) tell(store, id, unasked);
      if (fault) store.patch(({ failures }) => ({ failures: { ...failures, [id]: { raw: fault } } }));
      store.nudge(id);
    },

    async finish(id, key, fault, ended) {
      store.tell("over", { key });
      endOutside(id);
      const started = liveOf(key)?.startedAt;
      const going = finishing.get(key);
      if (going && started !== undefined && going.started === started) {
        going.fault = fault || (going.fault ?? fault);
        return;
      }
      const end: { started?: number; fault?: string } = { started, fault };
      finishing.set(key, end);
      const messages = await store.pull(id);
      const why = end.fault === undefined && (await whyOver(id, messages));
      end.fault ??= why || "";
      if (finishing.get(key) === end) finishing.delete(key);
      // The gateway was left meanwhile.
      if (!store.snapshot().bots.some((bot) => bot.id === id)) return;

      const at = clock.now();
      const turn = liveOf(key);
      const next = work.activeRuns.get(key)?.find((run) => run !== ended && run !== turn?.runId);
      const queued =
        next !== undefined && started !== undefined
          ? newTurn(key, at, { runId: next, stage: "queued", stageAt: at })
          : undefined;
      store.patch(({ live, failures, settled }) => ({
        live: turn?.startedAt === started ? withTurn(live, key, queued) : live,
        failures: { ...failures, [id]: end.fault ? { raw: end.fault } : undefined },
        settled: next === undefined ? { ...settled, [id]: { at, ok: !end.fault } } : settled,
      }));
      store.remind(key);
      store.show(id);
      clock.after(transcriptSettles, async () => {
        await store.pull(id);
        store.show(id);
      });
      store.tell("ended", { chat: id, fault: end.fault });
    },

    settle(id, active) {
      const key = keyOf(id);
      const turn = liveOf(key);
      if (active || !turn?.runId || outside.has(id)) return;
      if (ago(turn.startedAt) >= reportedAfter) store.finish(id, key);
      // Perhaps nothing tells it again.
      else clock.after(reportedAfter, () => liveOf(key)?.startedAt === turn.startedAt && store.nudge(id));
    },

    running(id, active) {
      const key = keyOf(id);
      const known = outside.has(id);
      if (isBusy(store, id) && !known) return;
      endOutside(id);
      if (active) {
        outside.set(
          id,
          clock.after(outsideLasts, () => store.running(id, false)),
        );
        if (isBusy(store, id)) return;
        put(key, store.turn(key));
        void askHistory(store, key, { limit: 1, maxChars: 2000 }).then(({ inFlightRun }) =>
          store.resume(id, inFlightRun),
        );
      } else if (known) {
        store.pull(id).then(() => {
          if (outside.has(id) || work.activeRuns.get(key)?.length) return;
          put(key);
          store.show(id);
        });
      }
    },

    resume(id, raw) {
      const key = keyOf(id);
      const { ahead = 0 } = store.snapshot().link;
      const turn = resumed(key, liveOf(key), ahead ? later(raw, ahead) : raw, clock.now());
      if (turn) put(key, turn);
    },

    async checkLive(all = false) {
      if (checking || store.snapshot().link.phase !== "ready") return;
      const silent = ([key, { typedAt = 0, startedAt }]: [string, LiveTurn]) =>
        ago(Math.max(work.heard.get(key) ?? 0, typedAt, startedAt)) > silentFor;
      const suspects = Object.entries(store.snapshot().live).filter((entry) => {
        const [key] = entry;
        const id = idOf(key) ?? "";
        const thread = isThreadKey(key);
        if (key !== keyOf(id) && !thread) return false;
        return all ? thread || !work.outbox.of(id).some(isOpen) : silent(entry);
      });
      if (suspects.length === 0) return;
      checking = true;
      const idle = await idleSessions();
      checking = false;
      for (const [key, { startedAt }] of suspects) {
        if (!idle.has(key)) work.heard.set(key, clock.now());
        else if (liveOf(key)?.startedAt !== startedAt) continue;
        else if (isThreadKey(key)) {
          put(key);
          store.tell("lapsed", { key });
        } else store.finish(idOf(key) ?? "", key);
      }
    },

    feed(key, event, data) {
      const turn = liveOf(key);
      const next = reduce(key, turn, event, data, clock.now());
      if (!next || next === turn) return;
      const words = turn !== undefined && turn.held === next.held && sameFace(turn, next);
      put(key, next, words);
      if (!words) store.remind(key);
    },

    remind(key) {
      const turn = liveOf(key);
      const at = turn && nextChange(turn, clock.now());
      if (at === undefined) return;
      clock.after(at - clock.now() + faceLag, () => {
        const now = liveOf(key);
        if (now === turn && now) put(key, { ...now });
      });
    },

    begin(key, more) {
      if (liveOf(key)) return () => {};
      endOutside(idOf(key) ?? "");
      const turn = newTurn(key, clock.now(), more);
      put(key, turn);
      store.remind(key);
      return () => {
        const now = liveOf(key);
        if (now?.startedAt !== turn.startedAt || now.runId || now.steps.length > 0 || now.text) return;
        put(key);
        store.show(idOf(key) ?? "");
      };
    },

    claim(key, runId) {
      const turn = liveOf(key);
      if (runId && turn && turn.runId === undefined) put(key, { ...turn, runId });
    },

    turn: (key) => liveOf(key) ?? newTurn(key, clock.now()),
  };
}

/** A run as this computer's clock has it. */
function later(run: unknown, ahead: number): Raw {
  const { startedAt, events, ...more } = record(run);
  const moved = (time: unknown) => (typeof time === "number" ? time + ahead : time);
  return {
    ...more,
    startedAt: moved(startedAt),
    events: records(events).map((event) => ({ ...event, ts: moved(event.ts) })),
  };
}

function withTurn(live: Live, key: string, turn?: LiveTurn): Live {
  if (turn) return { ...live, [key]: turn };
  const { [key]: before, ...others } = live;
  return before ? others : live;
}

/** A Bot has made a room or changed one. */
export function changesRoom(payload: Raw): boolean {
  const { phase, name, toolCallId } = record(payload.data);
  return phase === "result" && name === "ui__group" && typeof toolCallId === "string";
}
