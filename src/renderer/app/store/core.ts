import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import { record, written } from "../../../shared/read.ts";
import type { Room } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import { browserTable } from "../surroundings/database.ts";
import { kept } from "../surroundings/kept.ts";
import { type Locks, pageLocks } from "../surroundings/locks.ts";
import { createRecord, type PageRecord } from "../surroundings/record.ts";
import type { PageStorage } from "../surroundings/surroundings.ts";
import { type PageWindow, thisWindow } from "../surroundings/window.ts";
import { createOutbox, type Outbox } from "./outbox.ts";
import type { FileTable } from "./outbox-files.ts";
import { type Quote, type StoreState, tables } from "./state.ts";

/** Where the store keeps what must last. */
export type Storage = PageStorage;

export interface CoreOptions {
  host: Host;
  clock: Clock;
  storage: Storage;
  random(): number;
  uuid(): string;
  /** Not the main window, which alone shows desktop notices and takes over what other windows leave unsent. */
  quiet?: boolean;
  /** The person sees the selected chat in it; the quick-chat panel shows none. */
  shows?: boolean;
  /** This page's own unless told otherwise. */
  view?: PageWindow;
  locks?: Locks;
  /** Whether all that was stored until now is safe. */
  saved?(): Promise<boolean>;
  catchUp?(key: string): Promise<unknown>;
  /** For what may be lost. */
  cache?: PageStorage;
  files?: FileTable;
}

/** What more than one concern of the store keeps beside the state; no screen reads it. */
export interface Work {
  /** Another one for each gateway: what was begun with the one before must not go on with the next. */
  gateway: symbol;
  /** Room id to room, from the snapshot and then from each listing. */
  rooms: Map<string, Room>;
  /** Run id to session key, for events that name only a run. */
  runs: Map<string, string>;
  /** Chats of which the gateway has said that they were deleted, until they leave the list, and what was written there. */
  deleted: Map<string, readonly string[]>;
  /** Bots that the person deletes in this window. */
  removed: Set<string>;
  /** Live subscriptions on the gateway: "*", Bot ids, thread keys. */
  subscribed: Set<string>;
  /** Session key to the time of the last gateway event for it. */
  heard: Map<string, number>;
  /** Session key to the run ids that the gateway last reported as active. */
  activeRuns: Map<string, readonly string[]>;
  /** Session key of a room's member to whom each of its next replies is told: see replies.ts. */
  waiting: Map<string, readonly Set<() => void>[]>;
  /** Session key of a room's member to the number of its replies that have ended. */
  endings: Map<string, number>;
  /** "<member session key>|<transcript line id>" to the room line that shows it. */
  roomLines: Map<string, string>;
  outbox: Outbox;
  /** The revision of the chat state last adopted; -1 asks for everything. */
  chatRev: number;
}

/** What a concern tells those that are built on it. */
export interface News {
  /** The gateway's word on a Bot's run. */
  read: { chat: string; idle: boolean; run?: unknown };
  /** A chat's lines are on screen. The transcript shows these messages, which were on their way. */
  shown: { chat: string; arrived: ReadonlySet<string> };
  /** So a Bot's chat stands in the transcript that was asked for then, and no run will add to it. */
  rested: { chat: string; asked: number };
  /** Another device has changed the chat's draft while a message is written anew there. */
  drafted: { chat: string; text: string; reply?: Quote };
  /** The person has said something there. */
  written: { chat: string };
  /** Another window has ended and left what it had set aside for another gateway. */
  inherited: undefined;
  /** The gateway is back that was to give way to another one. This chat was open then. */
  returned: { chat: string };
  /** The chats were arranged anew elsewhere. */
  arranged: undefined;
  /** A reply to the person has ended, in a chat or in one of its threads. */
  ended: { chat: string; thread?: string; fault: string };
  /** What the person said there did not go out, and won't by itself. */
  unsent: { chat: string };
  /** Somebody has stopped the reply of that session, here or elsewhere. */
  stopped: { key: string };
  /** The person has stopped what goes on there, or its last run has ended, though the page may yet read what came of it. */
  over: { key: string };
  /** A thread's reply counts as over, although nothing told of its end. */
  lapsed: { key: string };
}

/** The record, who listens to it, and what the concerns share. */
export interface Core extends Required<CoreOptions>, PageRecord<StoreState> {
  readonly work: Work;
  on<K extends keyof News>(name: K, listener: (news: News[K]) => void): void;
  tell<K extends keyof News>(name: K, news: News[K]): void;
}

const waitingFiles: FileTable = globalThis.indexedDB
  ? browserTable("waiting")
  : { read: async () => new Map(), write: async () => {} };

export function createCore(options: CoreOptions, first: StoreState): Core {
  const hearers: { [K in keyof News]: ((news: News[K]) => void)[] } = {
    read: [],
    shown: [],
    rested: [],
    drafted: [],
    written: [],
    inherited: [],
    returned: [],
    arranged: [],
    ended: [],
    unsent: [],
    stopped: [],
    over: [],
    lapsed: [],
  };
  const surroundings = {
    quiet: false,
    shows: true,
    view: thisWindow,
    locks: pageLocks,
    saved: kept.saved,
    catchUp: kept.catchUp,
    cache: options.storage,
    files: waitingFiles,
    ...options,
  };
  const run = async () => written(record(await surroundings.host.info()).run);
  return {
    ...surroundings,
    ...createRecord(first, tables),
    work: {
      gateway: Symbol(),
      rooms: new Map(),
      runs: new Map(),
      deleted: new Map(),
      removed: new Set(),
      subscribed: new Set(),
      heard: new Map(),
      activeRuns: new Map(),
      waiting: new Map(),
      endings: new Map(),
      roomLines: new Map(),
      outbox: createOutbox({ ...surroundings, run }),
      chatRev: -1,
    },
    on(name, listener) {
      hearers[name].push(listener);
    },
    tell(name, news) {
      for (const listener of hearers[name]) listener(news);
    },
  };
}

/** True while a reply is in progress in that chat. */
export const isBusy = (core: Core, id: string): boolean => core.snapshot().live[keyOf(id)] !== undefined;
