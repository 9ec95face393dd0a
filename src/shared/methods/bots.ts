// The Bots themselves: who they are, their files, skills, memory and routines.

import { flag, given, shape, string } from "../read.ts";

interface AgentRow {
  id: string;
  name?: string;
  identity?: { name?: string; avatar?: string };
  members?: readonly string[];
}

/** A cron expression, an interval or one point in time. */
export interface Schedule {
  kind: "cron" | "every" | "at";
  expr?: string;
  tz?: string;
  staggerMs?: number;
  everyMs?: number;
  at?: string;
}

export interface JobRow {
  id: string;
  name: string;
  agentId: string;
  /** "session:<key>". */
  sessionTarget?: string;
  declarationKey?: string;
  enabled: boolean;
  schedule: Schedule;
  nextRunAtMs?: number;
  payload?: { kind?: "agentTurn"; message: string };
  state?: {
    lastRunAtMs?: number;
    lastRunStatus?: string;
    lastError?: string;
    consecutiveErrors?: number;
  };
}

export interface JobRunRow {
  action: "finished" | (string & {});
  runAtMs: number;
  status: string;
  summary?: string;
  error?: string;
  durationMs?: number;
  usage?: { total_tokens: number };
}

export interface SkillRow {
  name: string;
  description: string;
  /** Learned, of the workspace, extra, or the platform's own. */
  source: "vezuzido-workshop" | "vezuzido-workspace" | "vezuzido-extra" | "vezuzido-bundled" | (string & {});
  disabled?: boolean;
  emoji?: string;
  blockedByAllowlist?: boolean;
  eligible?: boolean;
}

/** Something that a Bot remembers. */
export const readMemory = shape({
  id: string,
  /** "shared", "user", "memory" or "reference". */
  kind: string,
  text: string,
  about: given(string),
  saved: given(string),
});

export type MemoryItem = ReturnType<typeof readMemory>;

export type SkillKind = "learned" | "workspace" | "platform";

export const readSkillFile = shape({
  name: string,
  kind: (value): SkillKind => (value === "platform" || value === "workspace" ? value : "learned"),
  content: string,
  /** The version that a save is based on. */
  hash: string,
  editable: flag,
});

export type SkillFile = ReturnType<typeof readSkillFile>;

/** A skill of one Bot. */
interface Skill {
  agentId: string;
  name: string;
}

export interface BotMethods {
  "agents.list": () => { defaultId: string; agents: readonly AgentRow[] };
  /** Without an id the gateway makes one from the name. The avatar is a data address. */
  "agents.create": (params: { name: string; avatar: string; agentId?: string }) => {
    agentId: string;
    id?: string;
  };
  "agents.update": (params: { agentId: string; name?: string; avatar?: string }) => void;
  "agents.delete": (params: { agentId: string; deleteFiles: true }) => void;
  "agents.files.get": (params: { agentId: string; name: string }) => {
    file: { content?: string; hash?: string; missing?: boolean };
  };
  /** Refuses when the file is no longer the expected one. */
  "agents.files.set": (params: {
    agentId: string;
    name: string;
    content: string;
    expectedHash?: string;
    expectedMissing?: true;
  }) => void;

  "cron.list": (params: { includeDisabled: true; agentId?: string; limit?: number }) => {
    configRevision?: string | number;
    jobs: readonly JobRow[];
    /** Some gateways call them so. */
    items?: readonly JobRow[];
  };
  "cron.add": (params: {
    name: string;
    agentId: string;
    schedule: unknown;
    sessionTarget: string;
    wakeMode: "now";
    payload: { kind: "agentTurn"; message: string };
    delivery: { mode: "none" };
    declarationKey?: string;
    enabled?: boolean;
  }) => void;
  /** Refuses an old revision. */
  "cron.update": (params: {
    id: string;
    patch: { enabled?: boolean; schedule?: unknown };
    expectedConfigRevision?: unknown;
  }) => void;
  "cron.run": (params: { id: string; mode: "force" }) => void;
  "cron.remove": (params: { id: string }) => void;
  "cron.runs": (params: { id: string; limit: number }) => { entries: readonly JobRunRow[] };

  "skills.status": (params: { agentId: string }) => { skills: readonly SkillRow[] };
  "skills.workshop.list": (params: { agentId: string }) => {
    skills: readonly { name: string; useCount?: number; lastUsedAtMs?: number }[];
    drafts: readonly { id: string; skillName: string; summary?: string; createdAtMs: number }[];
  };
  "skills.workshop.read": (params: Skill & { draftId?: string }) => { content: string };
  "skills.workshop.applyDraft": (params: Skill & { draftId: string }) => void;
  "skills.workshop.discardDraft": (params: Skill & { draftId: string }) => void;
  "skills.workshop.archive": (params: Skill & { reason: string }) => void;
  "halvex.skills.read": (params: Skill) => SkillFile;
  /** Refuses a name that is taken, and a `base` that is no longer the skill's hash. */
  "halvex.skills.save": (params: Skill & { content: string; create?: true; base?: string }) => void;

  "halvex.memory.list": (params: { agentId: string }) => { items: readonly MemoryItem[] };
  /** Answers those left. */
  "halvex.memory.forget": (params: { agentId: string; id: string }) => { items: readonly MemoryItem[] };
}
