import type { Raw } from "../../../shared/read.ts";
import type { Approval, GatewayEvent, TrailEntry } from "../../../shared/records.ts";
import type { ChatChange } from "../chats/untold.ts";
import type { Attachment } from "../model/attachments.ts";
import type { ChatLine, Mention, RunFailure } from "../model/lines.ts";
import type { LiveTurn } from "../model/live.ts";
import type { ReactionSummary } from "../surroundings/reactions.ts";
import type { Core } from "./core.ts";
import type * as Ops from "./ops.ts";
import type { Written } from "./saved.ts";

// What the store's concerns may ask of each other, beside what screens may. Each is built on those named in its type,
// and tells those above it by `core.tell`.

export type { Computer, Connecting, Creation, Membership, Navigation, Reacting } from "./ops.ts";

type Payload = Record<string, unknown>;

/** A chat as the screens are to have it. */
export interface Rendered {
  lines: ChatLine[];
  /** Why its last run ended without a reply; "keep" while another one is at work. */
  failure: RunFailure | undefined | "keep";
  /** The messages on their way that the transcript shows by now. */
  arrived: ReadonlySet<string>;
}

/** How older pages of conversations of one kind are read, be it Bots' chats, rooms or threads: see paging.ts. */
export interface Past {
  /** What stands on the screens. */
  shown(id: string): readonly ChatLine[];
  hasEarlier(id: string): boolean;
  /** Reads a page before what is known; answers how many messages came, nothing where it could not be read. */
  readEarlier(id: string, limit: number): Promise<number | undefined>;
  /** What all that is known comes to. */
  lines(id: string): readonly ChatLine[];
  /** Brings that to the screens. */
  show(id: string): void;
}

/** Which Bots and rooms there are: `listing.ts`. */
export interface Listing extends Ops.Listing {
  /** Refreshes soon, once for many calls. */
  relist(): void;
  /** The gateway tells that a chat was deleted, or that a room has lost a member. */
  hearDeleted(id: string): void;
}

/** A Bot's main chat: pages, pulls and what stands on screen: `history.ts`. */
export interface History extends Ops.History {
  /** Brings what is new. Whoever asks during a pull shares the one that follows it. */
  pull(id: string): Promise<readonly unknown[]>;
  /** A pull that nobody waits for. */
  nudge(id: string): void;
  /** Drops what is known of the chat's transcript, or of all, because it is no longer that one. */
  forget(id?: string): void;
  /** A message of the chat's transcript, by its line; nothing when that is not among those that were read. */
  message(id: string, line: string): unknown;
  /** The transcript was cut off: `show` leaves out that line and all that followed it. */
  endBefore(id: string, line: string): void;
  /** The link has gone: the next pull of each chat also asks for what else it may have missed. */
  lapse(): void;
  /** The chat is off the screen: of very many pages the oldest go at once. */
  leave(id: string): void;
  /** What the chat's messages come to, with its outbox and its reply in progress as they are now. */
  render(id: string): Rendered | undefined;
  /** Puts on screen what `render` answers, and tells it. */
  show(id: string): void;
  reactionsOf(sessionKey: string, agentId: string): Promise<Record<string, ReactionSummary[]> | undefined>;
}

/** Replies in progress, whoever started them: `runs.ts`. */
export interface Runs {
  chat(id: string, key: string, data: Payload): void;
  /** Nobody has told what became of the run where there is no `fault`, not even an empty one. */
  finish(id: string, key: string, fault?: string, ended?: string): Promise<void>;
  settle(id: string, active: boolean): void;
  running(id: string, active: boolean): void;
  resume(id: string, raw: unknown): void;
  checkLive(all?: boolean): Promise<void>;
  /** Lets the session's turn grow by an event of the gateway. */
  feed(key: string, event: string, data: Payload): void;
  /** Lets the screens see the session's turn again when time alone changes its face. */
  remind(key: string): void;
  /** Shows a session at work, unless it is; answers what takes that back while nothing has come of it. */
  begin(key: string, more?: Partial<LiveTurn>): () => void;
  claim(key: string, runId?: string): void;
  turn(key: string): LiveTurn;
}

/** The road of a message to a Bot's main chat: `sending.ts`. */
export interface Sending extends Ops.Sending {
  /** What the gateway has not got yet stays here as not sent. */
  callOff(id: string): void;
  flushOutbox(): Promise<void>;
  /** The chat was emptied: of what the gateway has nothing is waited for any more. */
  dropAccepted(id: string): void;
  /** Takes over what another window has left unsent, or this one for a gateway that is there again. */
  showUnsent(id: string, items: readonly Ops.OutboxItem[]): void;
  /** The gateway was left: what it has not accepted becomes failed, so that no Bot of the next one gets it. */
  failOutbox(): void;
}

/** What stands in a chat's composer, and what went wrong in the chat: `typing.ts`. */
export interface Typing extends Ops.Typing {
  /** Puts files where the composer takes them, in place of those that wait there. */
  setSeeds(id: string, files: Attachment[]): void;
  /** Says that these files, by their names, have not outlived their window. */
  loseFiles(id: string, names: readonly string[]): void;
}

/** Group chats: `rooms.ts`. */
export interface Rooms extends Ops.Rooms {
  readonly roomPast: Past;
  /** By which drafts may still call Bots: see former-names.ts. */
  formerNames(): Mention[];
  crew(id: string, member: string, on: boolean): void;
  /** Shows a member at work whom this window has not asked, until its reply has ended. */
  follow(id: string, member: string): Promise<void>;
  /** False when a member could not be read, whose lines then stay as they were. */
  loadRoom(id: string): Promise<boolean>;
  sendRoom(id: string, text: string, extra?: Ops.SendExtra): Promise<void>;
  /** For a message that nobody has got. */
  resendInRoom(id: string, nonce: string): Promise<void>;
  /** Ends what the members are at; nobody else is asked for the messages so far. */
  stopRoom(id: string): Promise<void>;
  /** The room was read: what the members have has arrived, and is handed on where a window has left that. */
  settleRoom(id: string): void;
  /** Messages to the room of a window that has ended. */
  takeOver(id: string, items: readonly Ops.OutboxItem[]): void;
}

/** Background tasks and reply threads: `threads.ts`. */
export interface Threads extends Ops.Threads {
  readonly threadPast: Past;
  soonThreads(): void;
  loadThread(key: string): Promise<void>;
  /** The person looks at the chat that is selected, and at the thread that is open beside it. */
  seeThread(): void;
  threadEvent(key: string, event: string, data: Payload): void;
  /** Messages to the thread of a window that has ended. */
  takeOverThread(key: string, items: readonly Ops.OutboxItem[]): Promise<void>;
}

/** Versions of a conversation: `versions.ts`. */
export interface Versions extends Ops.Versions {
  /** The name of the version that the gateway has now. */
  activeLeaf(bot: string): Promise<string>;
  turnTo(bot: string, leaf: string): Promise<void>;
  /** While a chat changes to another version, whatever was said there would stay behind in this one. */
  silently<T>(chat: string, change: () => Promise<T>): Promise<T>;
}

/** Messages that are written anew: `rewriting.ts`. */
export interface Rewriting extends Ops.Rewriting {
  /** Fails, in words for the person, where nothing can be cut off now. */
  refuseCut(bot: string): void;
  /** Takes a message and all that followed it out of the conversation; `words` are to come in its place. */
  cut(bot: string, entry: string, words?: Written): Promise<void>;
  /** Puts the words into the composer for which a window cut that has ended since. */
  bringBack(about: Raw): void;
  /** The files that wait here until a message is written anew. */
  filesAside(chat: string): readonly Attachment[];
}

/** What was written for a gateway that was left: `leaving.ts`. */
export interface Leaving {
  /** Nothing of it stands in a composer or in a chat until that gateway is there again. */
  setAside(): void;
  /** A Bot was deleted: the next one that bears its id gets neither its draft nor its pins. */
  eraseWritten(chat: string): void;
}

/** What follows the person from one computer to the next, per chat: `sync.ts`. */
export interface Sync extends Ops.Sync {
  syncChats(): Promise<void>;
  adoptChat(chat: string, entry: unknown): void;
  tellChat(chat: string, change: ChatChange): Promise<void>;
  queueDraft(chat: string): void;
  /** Storage gets the draft at once: what came back into it stands nowhere else. */
  keepDraft(chat: string): void;
  /** The same for a draft that comes back by itself: nobody is told of it until the person writes on. */
  keepReturned(chat: string): void;
  applySeen(chat: string): void;
  /** The gateway was left: what its chats had in common with this window no longer counts. */
  forgetMarks(): void;
}

/** The sidebar's arrangement: `layout.ts`. */
export interface Arranging extends Ops.Arranging {
  syncLayout(): Promise<void>;
  /** The gateway was left. */
  forgetLayout(): void;
}

/** Approval cards, the person's answers and the trail: `approvals.ts`. */
export interface Approvals extends Ops.Approvals {
  /** A card has come: shown, unless what the person allowed for this turn covers it. */
  raise(card: Approval): void;
  pass(card: Approval): Promise<void>;
  granted(card: Approval): boolean;
  /** Its time is over, and nobody has answered: told until the person comes to its chat. */
  miss(card: Approval): void;
  trail(card: Approval, outcome: TrailEntry["outcome"], at?: number): void;
  addTrail(entry: TrailEntry): void;
  forgetTrails(): void;
}

/** The gateway's events, handed to whom they concern: `events.ts`. */
export interface Events {
  handle(event: GatewayEvent["event"], payload: unknown): void;
}

/** A conversation that begins anew: `afresh.ts`. */
export interface Afresh extends Ops.Afresh {
  /** Says so where a window has ended before it had cleared the chat. */
  goOnClearing(about: Raw): Promise<void>;
}

/** All of the store. */
export type Whole = Core &
  Listing &
  Ops.Navigation &
  Ops.Computer &
  History &
  Runs &
  Sending &
  Rooms &
  Ops.Membership &
  Threads &
  Versions &
  Rewriting &
  Ops.AnsweringAnew &
  Afresh &
  Ops.Stopping &
  Ops.WholeTalks &
  Sync &
  Leaving &
  Arranging &
  Approvals &
  Typing &
  Ops.Reacting &
  Ops.Creation &
  Ops.Connecting &
  Events;
