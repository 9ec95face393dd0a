import { useCallback, useEffect, useState } from "react";
import { loadDrafts } from "../../src/renderer/app/chats/drafts.ts";
import { createMembership } from "../../src/renderer/app/chats/membership.ts";
import { loadPrefs } from "../../src/renderer/app/chats/prefs.ts";
import { dropSnapshot, readSnapshot, writeSnapshot } from "../../src/renderer/app/chats/snapshot.ts";
import { loadTrails } from "../../src/renderer/app/chats/trails.ts";
import { forgetGateway, gatewayBack } from "../../src/renderer/app/surroundings/gateway.ts";
import { hear } from "../../src/renderer/app/surroundings/hear.ts";
import { kept } from "../../src/renderer/app/surroundings/kept.ts";
import { createRecord, useTaken } from "../../src/renderer/app/surroundings/record.ts";
import { forgetSent } from "../../src/renderer/app/surroundings/sent.ts";
import { thisPage } from "../../src/renderer/app/surroundings/surroundings.ts";
import { thisWindow } from "../../src/renderer/app/surroundings/window.ts";
import type { LinkState } from "../../src/shared/records.ts";
import type { Turn } from "../model/turn.ts";
import { createAsked } from "./asked.ts";
import { createChats } from "./chats.ts";
import { createComposers } from "./composers.ts";
import { type Core, fault, isBusy, looksAt, type Surroundings } from "./core.ts";
import { createListing } from "./listing.ts";
import { createMarks, loadSeen } from "./marks.ts";
import { createMore } from "./more.ts";
import { createOthers, loadDeleted } from "./others.ts";
import { createRoomSending } from "./room-sending.ts";
import { createRuns } from "./runs.ts";
import { createSending } from "./sending.ts";
import { type State, tables, unheard } from "./state.ts";
import { createTelling } from "./telling.ts";
import { loadFarewell, loadReturned } from "./unsent.ts";
import { noFiles } from "./waiting-files.ts";

const keepAfter = 1000;

/** The phone page's one store, at work from now on. */
export function createStore(options: Pick<Surroundings, "host"> & Partial<Surroundings>) {
  const surroundings: Surroundings = {
    clock: thisPage.clock,
    storage: kept,
    files: noFiles(),
    view: thisWindow,
    random: Math.random,
    uuid: () => crypto.randomUUID(),
    ...options,
  };
  const { host, storage, clock } = surroundings;
  const last = readSnapshot({ storage });
  const written = Object.entries(loadDrafts(storage));
  const first: State = {
    ...unheard,
    link: { phase: "connecting" },
    bots: last?.bots ?? [],
    defaultId: last?.defaultId,
    selection: last?.selection,
    lines: last?.lines ?? {},
    covered: true,
    drafts: Object.fromEntries(written.map(([chat, { text }]) => [chat, text])),
    returned: loadReturned(storage),
    farewell: loadFarewell(storage),
    replying: Object.fromEntries(written.map(([chat, { reply }]) => [chat, reply])),
    files: {},
    coming: {},
    deleted: loadDeleted(storage),
    seen: loadSeen(storage),
    approvals: [],
    trails: loadTrails(storage),
    node: "off",
    prefs: loadPrefs(storage),
  };
  const core: Core = {
    ...surroundings,
    ...createRecord(first, tables),
    rooms: new Map(last?.rooms.map((room) => [room.gid, room])),
    runs: new Map(),
    work: { gateway: Symbol(), removed: new Set() },
  };
  // Each is built on those before it.
  const marks = Object.assign(core, createMarks(core));
  const chats = Object.assign(marks, createChats(marks));
  const listing = Object.assign(chats, createListing(chats));
  const others = Object.assign(listing, createOthers(listing));
  const runs = Object.assign(others, createRuns(others));
  const composers = Object.assign(runs, createComposers(runs));
  const rooms = Object.assign(composers, createRoomSending(composers));
  const sending = Object.assign(rooms, createSending(rooms), createTelling(rooms));
  const more = Object.assign(sending, createMore(sending), createAsked(sending));
  const store = Object.assign(more, {
    ...createMembership({ ...more, pull: more.load }),
    busy: (chat: string) => isBusy(core, chat),
    /** Tells in a chat what went wrong; an empty text takes that away. */
    fault: (chat: string, text: string) => fault(core, chat, text),
    /** Whether the person has the open chat before them. */
    cover(covered: boolean): void {
      core.patch({ covered });
      look();
    },
  });

  function look(): void {
    const { selection } = store.snapshot();
    if (selection !== undefined && looksAt(store, selection)) store.markSeen(selection);
  }
  store.view.onFocus(look);

  function leave(): void {
    store.work.gateway = Symbol();
    store.setAside();
    store.forget();
    store.rooms.clear();
    store.runs.clear();
    forgetGateway();
    void forgetSent();
    dropSnapshot({ storage });
    store.patch(unheard);
  }

  function adopt(link: LinkState): void {
    const { phase, pairing } = store.snapshot().link;
    store.patch({ link });
    const arrived = link.phase === "ready" && phase !== "ready";
    // Another gateway was joined from the one before, whose Bots may have the same ids.
    if (link.phase === "unpaired" || (arrived && pairing)) leave();
    if (!arrived) return;
    gatewayBack.tell();
    void store.refresh().then(() => store.goOn());
    store.catchUp();
    store.follow();
    void store.readAsked();
  }

  let keeping: (() => void) | undefined;
  let shown = store.snapshot();
  function keep(): void {
    if (!keeping) return;
    keeping();
    keeping = undefined;
    const { bots, lines, selection, listed, defaultId } = store.snapshot();
    const rooms = [...store.rooms.values()];
    if (listed) writeSnapshot({ bots, lines, selection, defaultId, rooms }, { storage, clock });
  }
  store.subscribe(() => {
    const { bots, lines, selection, listed } = store.snapshot();
    const changed = bots !== shown.bots || lines !== shown.lines || selection !== shown.selection;
    shown = store.snapshot();
    if (!listed || !changed) return;
    keeping?.();
    keeping = clock.after(keepAfter, keep);
  });
  // A page that is out of sight may end: a message that came back would stand there as sent.
  store.view.onVisibility(keep);

  host.onEvent(({ event, payload }) => {
    store.hear(event, payload);
    store.handle(event, payload);
    store.hearAsked(event, payload);
  });
  host.onApproval(store.raise);
  host.onTrail(store.addTrail);
  host.onNode((node) => store.patch({ node }));
  hear(host.state, host.onState, adopt);
  return store;
}

export type Store = ReturnType<typeof createStore>;

let page: Store | undefined;

/** Installs the page's one store. */
export function setStore(store: Store): void {
  page = store;
}

/** The store for a component that only acts: no change draws it again. */
export function useOps(): Store {
  if (!page) throw new Error("store missing");
  return page;
}

/** What `select` takes from the state, and the store; draws again only when that changes. */
export function useStore<T>(select: (state: State, store: Store) => T): [T, Store] {
  const store = useOps();
  return [useTaken(store.subscribe, () => select(store.snapshot(), store)), store];
}

/** What stands in the composer of a chat. */
export function useDraft(chat: string): string {
  const store = useOps();
  const hear = useCallback((listener: () => void) => store.subscribe(listener, true), [store]);
  return useTaken(hear, () => store.snapshot().drafts[chat] ?? "");
}

/** Often enough for words to flow, and no more: each time costs a frame. */
const paceMs = 60;

/** The reply in progress in a session, drawn anew at that pace, however many words have come. */
export function useLive(key: string): Turn | undefined {
  const store = useOps();
  const [turn, setTurn] = useState(store.snapshot().live[key]);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      timer = undefined;
      setTurn(store.snapshot().live[key]);
    };
    const later = () => {
      timer ??= setTimeout(look, paceMs);
    };
    look();
    const end = store.subscribe(later, true);
    return () => {
      end();
      clearTimeout(timer);
    };
  }, [store, key]);
  return turn;
}
