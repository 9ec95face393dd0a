import type { Clock } from "../../../shared/clock.ts";
import type { ChatEntry } from "../../../shared/methods/chats.ts";
import type { GatewayHandlers } from "../../../shared/methods.ts";
import type { Raw } from "../../../shared/read.ts";
import type { WorldOptions } from "./contract.ts";
import type { StoredFile } from "./media.ts";
import type { Session } from "./sessions.ts";

export interface Bot {
  id: string;
  name: string;
  /** A picture as a data address; the look stands in its attributes. */
  avatar: string;
  members?: string[];
  /** The Bot's own files by name, as "AGENTS.md". */
  files: Map<string, string>;
}

/** A web page that a Bot made and published. */
export interface PublishedPage {
  id: string;
  bot: string;
  title: string;
  createdAt: number;
  updatedAt: number;
  /** Which of the sample pages it shows. */
  sample: string;
  shared: boolean;
  shareUrl?: string;
  bytes: number;
}

/** What a person's devices show alike of one chat. */
export type Marks = ChatEntry & Required<Pick<ChatEntry, "hidden" | "pins">>;

/** What a world hands on to the next one: the chats, and how the person arranged them. It can be cloned. */
export interface Memory {
  /** When the first world began: every seeded time is told from here. */
  began: number;
  bots: Bot[];
  sessions: Map<string, Session>;
  /** Files that came in with messages, by their names on the gateway. */
  inbound: Map<string, StoredFile>;
  /** By chat, each with the revision of its last change. */
  marks: { rev: number; chats: Map<string, { rev: number; entry: Marks }> };
  /** The order of the sidebar. */
  layout: { rev: number; value: Raw };
}

/** What the groups of methods share; what only one of them needs it keeps to itself. */
export interface Realm extends WorldOptions, Memory {
  readonly clock: Clock;
  readonly scene: string;
  pages: PublishedPage[];
  /** The gateway's configuration. */
  config: Raw;
  samplePage(name: string): string;
  uuid(): string;
  /** Runs once after that time, unless the world ends before. */
  later(ms: number, run: () => void): () => void;
}

export type Params = Readonly<Record<string, unknown>>;

/** A group of the gateway's methods. */
export type Methods = Partial<GatewayHandlers>;

export function botOf(realm: Realm, id: unknown): Bot {
  const bot = realm.bots.find((one) => one.id === id);
  if (!bot) throw new Error("没有这个 Bot");
  return bot;
}
