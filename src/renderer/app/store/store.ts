import { useCallback } from "react";
import { worded } from "../../../shared/read.ts";
import { createMembership } from "../chats/membership.ts";
import { readSnapshot } from "../chats/snapshot.ts";
import { isRoom } from "../model/rooms.ts";
import { isThreadKey } from "../model/session-keys.ts";
import { kept } from "../surroundings/kept.ts";
import { useTaken } from "../surroundings/record.ts";
import { thisPage } from "../surroundings/surroundings.ts";
import { createAfresh } from "./afresh.ts";
import { createAnsweringAnew } from "./answering-anew.ts";
import { createApprovals } from "./approvals.ts";
import { createComputer } from "./computer.ts";
import type { Whole } from "./concerns.ts";
import { connectingGoesOn, createConnecting } from "./connecting.ts";
import { type Core, type CoreOptions, createCore } from "./core.ts";
import { createCreation } from "./creation.ts";
import { createEvents } from "./events.ts";
import { firstState } from "./first-state.ts";
import { createHistory } from "./history.ts";
import { lasting, roomsGoOn } from "./lasting-rooms.ts";
import { createArranging, goOnChangingPrimary } from "./layout.ts";
import { createLeaving } from "./leaving.ts";
import { createListing } from "./listing.ts";
import { tellOfLostFiles } from "./lost-files.ts";
import { goOnMaking } from "./making-bots.ts";
import { createNavigation } from "./navigation.ts";
import { announceReplies } from "./notices.ts";
import type { Store } from "./ops.ts";
import { createReacting } from "./reacting.ts";
import { createRewriting, cutting } from "./rewriting.ts";
import { createRooms } from "./rooms.ts";
import { createRuns } from "./runs.ts";
import { createSending } from "./sending.ts";
import { start } from "./start.ts";
import type { StoreState } from "./state.ts";
import { createStopping } from "./stopping.ts";
import { createSync } from "./sync.ts";
import { createThreads } from "./threads.ts";
import { createTyping } from "./typing.ts";
import { takeUp } from "./undertakings.ts";
import { createVersions } from "./versions.ts";
import { createWholeTalks } from "./whole-talks.ts";

/** The store of a page, at work from now on and as long as the page lives. */
export function createStore(options: Pick<CoreOptions, "host"> & Partial<CoreOptions>): Whole {
  const { storage = kept, cache = options.storage ?? thisPage.storage } = options;
  const last = readSnapshot({ storage: cache });
  const core = createCore(
    {
      clock: thisPage.clock,
      random: Math.random,
      uuid: () => crypto.randomUUID(),
      ...options,
      storage,
      cache,
    },
    firstState(storage, last),
  );
  for (const room of last?.rooms ?? []) core.work.rooms.set(room.gid, room);
  const store = core as Whole;
  const members = createMembership(store);
  // Each is built on those before it.
  const concerns: Omit<Whole, keyof Core> = {
    ...createSync(store),
    ...createTyping(store),
    ...createArranging(store),
    ...createApprovals(store),
    ...createHistory(store, {
      readRoom: (room) => store.loadRoom(room),
      pastOf: (id) => (isRoom(id) ? store.roomPast : isThreadKey(id) ? store.threadPast : undefined),
    }),
    ...createRuns(store),
    ...createRooms(store),
    ...createVersions(store),
    ...createRewriting(store),
    ...createSending(store),
    ...createReacting(store),
    ...createThreads(store),
    ...createAnsweringAnew(store),
    ...createAfresh(store),
    ...createStopping(store),
    ...createWholeTalks(store),
    ...createLeaving(store),
    ...createListing(store),
    ...createNavigation(store),
    ...createComputer(store),
    ...lasting(store, members),
    ...createCreation(store),
    ...createConnecting(store),
    ...createEvents(store),
  };
  Object.assign(store, concerns);
  announceReplies(store);
  tellOfLostFiles(store);
  if (!store.quiet) {
    takeUp(store, {
      bot: (...work) => goOnMaking(store, ...work),
      primary: (...work) => goOnChangingPrimary(store, ...work),
      ...roomsGoOn(store, members),
      ...connectingGoesOn(store),
      afresh: (about) => store.goOnClearing(about),
    });
  }
  takeUp(
    store,
    { [cutting]: async (about) => store.bringBack(about) },
    {
      // What is said meanwhile would be cut off with the rest.
      meanwhile: ({ chat }, over) => store.silently(worded(chat), () => over),
      until: async () => {},
    },
  );
  start(store, last?.place);
  return store;
}

let page: Store | undefined;

/** Installs the page's one store. */
export function setStore(store: Store): void {
  page = store;
}

const whole = (state: StoreState): StoreState => state;

/**
 * What `select` takes from the state, and the store. Draws again only when that changes; a record or list that is
 * made anew each time counts as the same while its members are.
 */
export function useStore(): [StoreState, Store];
export function useStore<T>(select: (state: StoreState, store: Store) => T): [T, Store];
export function useStore(select: (state: StoreState, store: Store) => unknown = whole): [unknown, Store] {
  const store = pageStore();
  return [useSelected(store.subscribe, select), store];
}

export function pageStore(): Store {
  if (!page) throw new Error("store missing");
  return page;
}

/** The store for a component that only acts: no change draws it again. */
export const useOps = pageStore;

/** The same for a caller who knows better when to look. */
export function useSelected<T>(
  subscribe: Store["subscribe"],
  select: (state: StoreState, store: Store) => T,
): T {
  const store = pageStore();
  return useTaken(subscribe, () => select(store.snapshot(), store));
}

/** What `take` answers about the words in a chat's composer. It alone is asked at every key. */
export function useDraft<T>(chat: string, take: (draft: string) => T): T {
  const store = pageStore();
  const subscribe = useCallback((listener: () => void) => store.subscribe(listener, true), [store]);
  return useSelected(subscribe, ({ drafts }) => take(drafts[chat] ?? ""));
}
