// Conversations: transcripts, runs, sessions, threads and what the person's devices share about chats.

import { amount, flag, shape, worded } from "../read.ts";

/** A session and the Bot that it belongs to. */
export interface Chat {
  /** "agent:<Bot>:main", "agent:<Bot>:group-<room>", or ":dashboard:", ":subagent:", ":cron:", ":hook:" and more. */
  sessionKey: string;
  agentId: string;
}

/** A part of a message's content; which members it has depends on its type. */
export interface ContentPart {
  type: "text" | "toolCall" | "image" | "video" | "file" | "attachment";
  text?: string;
  /** A tool call's. */
  id?: string;
  name?: string;
  arguments?: unknown;
  /** A file's. */
  title?: string;
  artifactId?: string;
  mimeType?: string;
  sizeBytes?: number;
  width?: number;
  height?: number;
  attachment?: {
    label: string;
    artifactId: string;
    mimeType?: string;
    sizeBytes?: number;
    width?: number;
    height?: number;
  };
}

/** A file that came in with a person's message. */
interface InboundMedia {
  url: string;
  fileName: string;
  kind?: "image";
  contentType: string;
  width?: number;
  height?: number;
}

/** A message as the gateway's transcripts hold it. Its id stays for ever: pins, reactions and rewinds name it. */
export interface TranscriptMessage {
  id?: string;
  role: "user" | "assistant" | "toolResult" | "custom";
  content: string | readonly ContentPart[];
  timestamp?: number;
  idempotencyKey?: string;
  /** On a tool's result: the call that it answers. */
  toolCallId?: string;
  isError?: boolean;
  stopReason?: "error" | "aborted";
  errorMessage?: string;
  /** "delivery-mirror" for a delivered file. */
  model?: string;
  customType?: string;
  provenance?: { kind: "internal_system"; sourceTool: string; sourcePromptPrefix?: string };
  vezuzidoRunError?: { summary: string; cause?: { failoverReason?: string } };
  vezuzidoAutomation?: { kind: "cron"; jobId: string; runId?: string };
  vezuzidoDeliveryMirror?: { kind: string; type: string; data: unknown };
  __vezuzido?: { id?: string; media?: readonly InboundMedia[] };
}

/** A run that is under way. */
interface InFlightRun {
  runId: string;
  startedAt?: number;
  text?: string;
  events?: readonly { stream: string; data: unknown; ts?: number }[];
}

/** How much of a transcript is wanted. */
export interface HistoryLimits {
  limit?: number;
  maxChars?: number;
  toolResultMaxChars?: number;
}

export interface HistoryPage {
  /** Oldest first. */
  messages: readonly TranscriptMessage[];
  hasMore: boolean;
  /** Asks for the page before. */
  olderCursor?: string;
  /** Asks for what is new or changed since. */
  deltaCursor: string;
  /** A "delta" holds new and changed messages only. */
  kind?: "delta";
  sessionInfo: { hasActiveRun: boolean };
  inFlightRun?: InFlightRun;
}

interface SentFile {
  type: "image" | "file";
  mimeType: string;
  fileName: string;
  /** Base64. */
  content: string;
  origin?: string;
  sizeBytes: number;
}

interface SessionRow {
  key: string;
  label?: string;
  displayName?: string;
  updatedAt: number;
  /** Any other status is a failure. */
  status?: "queued" | "running" | "done" | (string & {});
  hasActiveRun?: boolean;
  parentSessionKey?: string;
  archived?: boolean;
  category?: string;
  lastAssistantMessage?: { text: string; timestamp: number };
}

/** A version of a conversation, named by its last message. */
export const readBranch = shape({
  leafEntryId: worded,
  headline: worded,
  messageCount: amount,
  /** A date as text. */
  updatedAt: worded,
  active: flag,
});

export type Branch = ReturnType<typeof readBranch>;

export interface Reaction {
  emoji: string;
  count: number;
  /** "agent:<id>" is a Bot; any other id is the person. */
  identities: readonly { id: string; label?: string }[];
}

/** What the person's devices share about one chat. */
export interface ChatEntry {
  hidden?: Readonly<Record<string, { on: boolean; t?: number }>>;
  pins?: Readonly<Record<string, { on: boolean; text: string; at?: number; t: number }>>;
  draft?: { text: string; reply?: { id: string; text: string }; t: number; device: string };
  seen?: { at: number; t: number; unread?: boolean };
}

/** One change to a chat's entry. */
interface ChatChange {
  hide?: string;
  pin?: string;
  on?: boolean;
  text?: string;
  at?: number;
  draft?: { text: string; reply?: { id: string; text: string } };
  seen?: { at: number; unread?: boolean };
}

export interface ChatMethods {
  /** Without a cursor the newest page; after a rewind, a switch or a reset an old delta cursor answers in full. */
  "chat.history": (params: Chat & HistoryLimits & { cursor?: string }) => HistoryPage;
  /** Adds the message and starts a run. The same key again adds nothing and names the same run. */
  "chat.send": (
    params: Chat & { message: string; idempotencyKey: string; attachments?: readonly SentFile[] },
  ) => { runId?: string };
  "chat.abort": (params: Chat & { userInitiated: true }) => void;
  /** Adds a message of the Bot without a run. */
  "chat.inject": (params: { sessionKey: string; message: string }) => void;
  /** The person is about to write here. */
  "halvex.warm": (params: { sessionKey: string }) => void;

  "session.reactions.list": (params: Chat) => { reactions: Readonly<Record<string, readonly Reaction[]>> };
  /** Answers the message's new list. */
  "session.reactions.set": (params: Chat & { messageId: string; emoji: string; remove?: boolean }) => {
    reactions: readonly Reaction[];
  };

  /** `search` "halvex-group" finds the seats of rooms by their label. */
  "sessions.list": (params: {
    limit?: number;
    search?: string;
    label?: string;
    includeLastMessage?: boolean;
  }) => { sessions: readonly SessionRow[] };
  /** From now on "sessions.changed" comes to this connection. */
  "sessions.subscribe": () => void;
  /** From now on "session.message" for that session comes to this connection. */
  "sessions.messages.subscribe": (params: { key: string; agentId: string }) => void;
  /** A fork takes the parent's messages along. Two sessions of a Bot can't share a label: the error says "label". */
  "sessions.create": (params: {
    key: string;
    agentId: string;
    label?: string;
    displayName?: string;
    parentSessionKey?: string;
    fork?: boolean;
    category?: string;
  }) => void;
  /** A model of null goes back to the gateway's own. */
  "sessions.patch": (params: { key: string; label?: string; archived?: boolean; model?: null }) => void;
  "sessions.delete": (params: { key: string; deleteTranscript: boolean }) => void;
  /** Empties the transcript. */
  "sessions.reset": (params: { key: string; agentId: string; reason: "new" }) => void;
  "sessions.branches.list": (params: Chat) => { branches: readonly Branch[] };
  "sessions.branches.switch": (params: Chat & { leafEntryId: string }) => void;
  /** Cuts that message of the person and all after it; the version before stays as a branch. */
  "sessions.rewind": (params: Chat & { entryId: string }) => {
    editorText: string;
    editorAttachments: readonly { mimeType: string; data: string }[];
  };
  "sessions.search": (params: {
    query: string;
    limit: number;
    scope: { excludeCron?: boolean; excludeSystem?: boolean };
  }) => {
    results: readonly {
      sessionKey: string;
      messageId: string;
      role: "user" | "assistant";
      snippet: string;
      timestamp: number;
    }[];
    truncated: boolean;
  };

  /** What changed since that revision; -1 asks for everything. A chat is a Bot's id or "room:<id>". */
  "halvex.chat.state": (params: { since: number }) => {
    rev: number;
    same?: true;
    chats?: Readonly<Record<string, ChatEntry>>;
  };
  "halvex.chat.patch": (params: { chat: string; device: string } & ChatChange) => {
    rev: number;
    entry: ChatEntry;
  };
  /** An empty chat is none. */
  "halvex.presence.report": (params: { device: string; chat: string; viewing: boolean }) => void;
  /** The chats whose notices don't reach the phone. */
  "halvex.push.muted": () => { bots: readonly string[] };
  /** Any chat's id stands in `agentId`. */
  "halvex.push.mute": (params: { agentId: string; muted: boolean }) => { bots: readonly string[] };
}
