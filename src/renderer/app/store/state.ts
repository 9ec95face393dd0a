import type { Approval, LinkState, NodeStatus, TrailEntry } from "../../../shared/records.ts";
import type { Quote } from "../chats/drafts.ts";
import type { Prefs } from "../chats/prefs.ts";
import type { Attachment } from "../model/attachments.ts";
import type { Bot } from "../model/bots.ts";
import type { ChatLine, RunFailure } from "../model/lines.ts";
import type { LiveTurn } from "../model/live.ts";
import type { Rewriting } from "../model/out-of-sight.ts";
import type { PreviewSource } from "../model/preview.ts";
import type { Profile } from "../model/profile.ts";
import type { ThreadInfo } from "../model/thread-info.ts";

export interface Pin {
  id: string;
  text: string;
  at?: number;
  /** When it was pinned. */
  t: number;
}

/** The files that go with a chat's next message. */
export interface Attached {
  files: readonly Attachment[];
  /** How many more are still being read. */
  coming: number;
}

export type { Quote } from "../chats/drafts.ts";
export type { Layout, Prefs, SidebarGroup } from "../chats/prefs.ts";
export type { ThreadInfo } from "../model/thread-info.ts";

type PerChat<T> = Readonly<Record<string, T>>;

/** The tables by chat id or session key. */
export const tables = [
  "lines",
  "loaded",
  "live",
  "faults",
  "failures",
  "settled",
  "profiles",
  "replying",
  "drafts",
  "hiddenLines",
  "pinned",
  "rewriting",
  "cutting",
  "attached",
  "seeds",
  "seen",
  "threads",
  "threadLines",
  "threadNews",
  "awaited",
  "missed",
  "unanswered",
  "visits",
] as const satisfies (keyof StoreState)[];

/**
 * All that a window page knows, replaced at each change. Tables are by chat id (a Bot's id or "room:<gid>"),
 * `live`, `threads`, `threadLines`, `threadNews` and `awaited` by session key.
 */
export interface StoreState {
  link: LinkState;
  bots: Bot[];
  defaultId?: string;
  selection?: string;
  listed: boolean;
  lines: PerChat<ChatLine[]>;
  /** The gateway's transcript was read; of threads by session key. */
  loaded: PerChat<true>;
  live: PerChat<LiveTurn>;
  faults: PerChat<string>;
  /** Those of threads by session key. */
  failures: PerChat<RunFailure | undefined>;
  settled: PerChat<{ at: number; ok: boolean }>;
  profiles: PerChat<Profile>;
  replying: PerChat<Quote | undefined>;
  drafts: PerChat<string>;
  hiddenLines: PerChat<string[]>;
  pinned: PerChat<Pin[]>;
  rewriting: PerChat<Rewriting | undefined>;
  /** The chat is changing to another version: what is said meanwhile would be cut off. */
  cutting: PerChat<true | undefined>;
  attached: PerChat<Attached>;
  seeds: PerChat<Attachment[] | undefined>;
  /** The last line seen, or "start". */
  seen: PerChat<string>;
  /** When the person came to a chat or left it last. */
  visits: PerChat<number>;
  threads: PerChat<ThreadInfo>;
  threadLines: PerChat<ChatLine[]>;
  /** Titles of the threads in which somebody answered while the person was elsewhere. */
  threadNews: PerChat<string>;
  /** Threads in which the person has asked something here, and waits for the answer. */
  awaited: PerChat<string>;
  /** What a Bot wanted to do that nobody allowed in time, until the person comes to its chat. */
  missed: PerChat<string>;
  /** Why somebody in a room did not answer, until the person comes there. */
  unanswered: PerChat<string>;
  /** The thread that is open, and the chat beside which it was opened. */
  thread?: string;
  threadAt?: string;
  approvals: Approval[];
  trails: TrailEntry[];
  node: NodeStatus;
  prefs: Prefs;
  entry?: { id: string; seen?: string };
  watching?: { id: string; teach: boolean };
  /** A line that another screen wants to be seen, of the chat or of a thread; without one the chat's end. */
  reveal?: { chat: string; line?: string; thread?: string; at: number };
  peeking?: { bot: string; source: PreviewSource; at: number };
}
