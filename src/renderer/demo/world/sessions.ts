import type { Message, Stored } from "./message.ts";
import type { Realm } from "./realm.ts";
import type { Run } from "./runs.ts";

export interface Reaction {
  emoji: string;
  count: number;
  identities: { id: string; label: string }[];
}

/** A conversation with one Bot: its main chat, its seat in a room, or a thread beside the main chat. */
export interface Session {
  readonly key: string;
  readonly agentId: string;
  label?: string;
  displayName?: string;
  category?: string;
  /** The session that a thread was started from. */
  parentSessionKey?: string;
  archived?: boolean;
  updatedAt: number;
  messages: readonly Stored[];
  /** How many messages there ever were, which numbers the next one. */
  count: number;
  /** Grows when messages are taken away: what a client was told before no longer helps it. */
  epoch: number;
  /** Earlier versions of the conversation by the id of their last message. */
  versions: Map<string, readonly Stored[]>;
  /** Message id to its reactions. */
  reactions: Record<string, Reaction[]>;
  /** Idempotency key to the run that its message started. */
  sent: Map<string, string>;
  /** The reply at work, then those that wait for it. */
  runs: Run[];
}

export const mainKey = (agentId: string): string => `agent:${agentId}:main`;

export const agentOf = (key: string): string => key.split(":")[1] ?? "";

/** Ids of a main chat begin with the Bot's id alone, those of other sessions also name the session. */
function idFor(session: Session, number: number): string {
  const [, agentId, kind = "main", rest = ""] = session.key.split(":");
  const place = kind === "main" ? "" : `-${(rest || kind).replace(/^group-/, "").slice(0, 13)}`;
  return `${agentId}${place}-${number}`;
}

export function newSession(key: string, updatedAt: number, more: Partial<Session> = {}): Session {
  return {
    key,
    agentId: agentOf(key),
    updatedAt,
    messages: [],
    count: 0,
    epoch: 1,
    versions: new Map(),
    reactions: {},
    sent: new Map(),
    runs: [],
    ...more,
  };
}

/** Puts messages at the end of a transcript and gives them their ids; tells nobody. */
export function append(session: Session, ...messages: Message[]): void {
  const stored = messages.map((message, index): Stored => {
    const id = message.__vezuzido?.id ?? idFor(session, session.count + index);
    return { ...message, id, __vezuzido: { ...message.__vezuzido, id } };
  });
  session.messages = [...session.messages, ...stored];
  session.count += messages.length;
}

/** Puts other messages in the place of all. */
export function replaceAll(session: Session, messages: readonly Stored[]): void {
  session.messages = messages;
  session.epoch += 1;
}

/** The session of that key; a Bot's main chat comes into being when it is first asked for. */
export function sessionOf(realm: Realm, key: string): Session {
  const known = realm.sessions.get(key);
  if (known) return known;
  const bot = realm.bots.find((one) => key === mainKey(one.id));
  if (!bot) throw new Error(/^agent:[^:]+:main$/.test(key) ? "没有这个 Bot" : "没有这个对话");
  return openSession(realm, key);
}

export function openSession(realm: Realm, key: string, more?: Partial<Session>): Session {
  const session = newSession(key, realm.clock.now(), more);
  realm.sessions.set(key, session);
  return session;
}

/** What the session's events and rows say about its replies. */
export const activity = ({ runs }: Session) => ({
  hasActiveRun: runs.length > 0,
  activeRunIds: runs.map(({ id }) => id),
});
