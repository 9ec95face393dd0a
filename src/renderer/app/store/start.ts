import type { LinkState, Place } from "../../../shared/records.ts";
import { dropSnapshot, writeSnapshot } from "../chats/snapshot.ts";
import { isRoom } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { forgetGateway, gatewayBack, rulesKey, signInsKey } from "../surroundings/gateway.ts";
import { hear } from "../surroundings/hear.ts";
import type { Whole } from "./concerns.ts";
import { unheard } from "./first-state.ts";
import { sharedUnder } from "./saved.ts";
import type { StoreState } from "./state.ts";

const chatsEvery = 5_000;
const liveEvery = 20_000;
const snapshotRests = 1_000;
/** So many threads, those that changed last, are there at the next start, and so many of them with their words. */
const threadsKept = { known: 50, read: 12 };

function lasting({ threads, threadLines }: StoreState) {
  const latest = Object.values(threads)
    .sort((one, other) => other.updatedAt - one.updatedAt)
    .slice(0, threadsKept.known);
  const read = latest.flatMap(({ key }) => (threadLines[key] ? [[key, threadLines[key]] as const] : []));
  return {
    // What runs now may long be over by then.
    threads: latest.filter(({ status }) => status !== "running"),
    lines: Object.fromEntries(read.slice(0, threadsKept.read)),
  };
}

/** What changes the snapshot. */
const told = ["bots", "lines", "threadLines", "selection"] as const;

/** Ties a store to its shell and its window, for the life of the page. `from` is where the last snapshot came from. */
export function start(store: Whole, from?: Place): void {
  const { host, clock, view, work, storage, cache } = store;
  /** The place that the kept snapshot shows; none when there is no snapshot. */
  let saved = from;
  let keeping: (() => void) | undefined;
  let signsIn = !store.quiet;

  const ready = () => store.snapshot().link.phase === "ready" && view.visible();
  const syncChats = () => ready() && store.syncChats();

  function every(ms: number, run: () => void): void {
    clock.after(ms, () => {
      every(ms, run);
      run();
    });
  }

  function keep(): void {
    keeping?.();
    keeping = clock.after(snapshotRests, () => {
      const { listed, bots, link, defaultId, selection, lines } = store.snapshot();
      // The next main window is to open as this one was left, not as a pop-out was.
      if (store.quiet || !listed || bots.length === 0) return;
      saved = link.place;
      const rooms = [...work.rooms.values()];
      const aside = lasting(store.snapshot());
      const chats = { bots, rooms, threads: aside.threads, lines: { ...lines, ...aside.lines } };
      writeSnapshot({ place: saved, defaultId, selection, ...chats }, { storage: cache, clock });
    });
  }

  /** Nothing of the gateway that was left may stay, and nothing that was written for its Bots may go elsewhere. */
  function leave(): void {
    keeping?.();
    dropSnapshot({ storage: cache });
    forgetGateway();
    storage.removeItem(rulesKey);
    store.forgetLayout();
    saved = undefined;
    work.gateway = Symbol();
    work.rooms.clear();
    store.failOutbox();
    store.setAside();
    store.forgetMarks();
    store.forget();
    store.patch(unheard);
  }

  /** Once: those that begin in this window are followed anyway. */
  function goOnSigningIn(): void {
    if (!signsIn) return;
    signsIn = false;
    if (storage.getItem(signInsKey) !== null)
      void import("../sign-ins.ts").then(({ goOnSigningIn }) => goOnSigningIn(host));
  }

  async function connected(): Promise<void> {
    // First, for it begins with the open chat.
    const listed = store.refresh();
    work.chatRev = -1;
    store.syncChats();
    store.flushOutbox();
    gatewayBack.tell();
    goOnSigningIn();
    await listed;
    store.syncLayout();
    store.checkLive(true);
  }

  function adopt(link: LinkState): void {
    const { phase, place = saved } = store.snapshot().link;
    // Each place has Bots and conversations of its own.
    const moved = place !== undefined && link.place !== undefined && link.place !== place;
    store.patch({ link });
    if (link.phase !== "ready") {
      work.subscribed.clear();
      work.activeRuns.clear();
      store.lapse();
    }
    if (moved || link.pairing || link.phase === "unpaired") leave();
    // Whoever signs in next has Bots of the same names. With a reason nobody signed out: the keys may open later.
    if (link.phase === "unpaired" && !link.reason) store.forgetTrails();
    if (link.phase === "ready" && (moved || phase !== "ready")) connected();
  }

  let shown = store.snapshot();
  store.subscribe(() => {
    const { listed } = store.snapshot();
    const changed = told.some((name) => store.snapshot()[name] !== shown[name]);
    shown = store.snapshot();
    if (listed && changed) keep();
  });

  host.onEvent(({ event, payload }) => store.handle(event, payload));
  host.onApproval(store.raise);
  host.onTrail(store.addTrail);
  host.onNode((node) => store.patch({ node }));
  hear(host.state, host.onState, adopt);

  view.onStored((key) => {
    const state = store.snapshot();
    const change = sharedUnder(storage, key, state);
    if (!equal({ ...state, ...change }, state)) store.patch(change);
    if (change.prefs && !equal(change.prefs.pins, state.prefs.pins)) store.tell("arranged", undefined);
  });
  view.onFocus(() => {
    const { selection } = store.snapshot();
    if (ready() && selection !== undefined) store.nudge(selection);
  });
  view.onFocus(syncChats);
  view.onVisibility(syncChats);
  every(chatsEvery, syncChats);
  every(liveEvery, () => {
    store.checkLive();
    // Nothing tells that a conversation was taken back to an earlier version on another device.
    const { selection } = store.snapshot();
    if (ready() && selection !== undefined && !isRoom(selection)) store.nudge(selection);
  });
}
