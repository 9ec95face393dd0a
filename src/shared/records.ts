// The records that cross the boundary between the shell and its windows. Times are milliseconds since the epoch.

import type { GatewayEvents } from "./events.ts";

export type Place = "local" | "cloud";

export interface LinkState {
  phase: "connecting" | "ready" | "resting" | "offline" | "unpaired" | "approval";
  /** A finished sentence that says why the link is unpaired or offline. */
  reason?: string;
  /** The key store was closed to this run of the application: the next one may be let in. */
  locked?: boolean;
  /** The gateway was asleep or still starting when the connection began. */
  waking?: boolean;
  /** The link is joining a gateway with a code. */
  pairing?: boolean;
  place?: Place;
  /** Where the cloud service that stands before the gateway takes requests. */
  origin?: string;
  /** By how much this computer's clock is ahead of the gateway's, in ms, where that can be seen. */
  ahead?: number;
  /** "limited" for a member of somebody else's cloud computer. */
  access?: string;
  capabilities?: unknown;
  cloud?: unknown;
}

/** What a gateway tells unasked. It may also tell what is in no table: nobody listens for that. */
export interface GatewayEvent {
  event: keyof GatewayEvents;
  payload?: unknown;
}

export interface HostInfo {
  version: string;
  platform: string;
  shellVersion: string;
  packaged: boolean;
  device: string;
  build?: string;
  /** Tells one run of the application from the next. */
  run?: string;
  /** The system did not show the last notice. */
  muted?: boolean;
}

export interface SignIn {
  url: string;
  code: string;
}

export interface SessionInit {
  method?: string;
  body?: unknown;
}

export interface PlaceStatus {
  place: Place;
  installed: boolean;
  running: boolean;
  awake: boolean;
  /** The step of a move that is under way. */
  step?: string;
  /** The failure of the move that just ended. */
  error?: string;
}

export type HostAction = "reveal" | "awake" | "sleep" | "restart";

export interface UpdateState {
  phase:
    | "idle"
    | "checking"
    | "latest"
    | "available"
    | "downloading"
    | "verifying"
    | "ready"
    | "failed"
    | "unsupported";
  version: string;
  build: string;
  channel: "stable" | "beta";
  auto: boolean;
  next?: { version: string; build: string; notes: string; size: number };
  /** 0 to 1. */
  progress?: number;
  error?: string;
  checkedAt?: number;
}

export type UpdateChange = Partial<Pick<UpdateState, "channel" | "auto">>;

export interface QuickPrefs {
  enabled: boolean;
  /** In the toolkit's notation, keys joined by "+". */
  shortcut: string;
  background: boolean;
  tray: boolean;
}

export interface QuickStatus extends QuickPrefs {
  /** Why the shortcut could not be registered. */
  problem?: string;
  devBuild?: boolean;
  /** The person has forbidden the application to start by itself, in the system's own settings. */
  barred?: boolean;
}

export interface TrayItem {
  id: string;
  name: string;
  unread: number;
  waiting?: string;
  preview?: string;
}

export interface LinkPreview {
  url: string;
  title?: string;
  description?: string;
  image?: string;
  site?: string;
  icon?: string;
}

export interface ScreenCapture {
  name: string;
  mimeType: string;
  /** Base64. */
  content: string;
  size: number;
  allowed: boolean;
}

export interface DictationEvent {
  id: string;
  type?: "ready" | "asking" | "partial" | "level" | "final" | "error";
  text?: string;
  value?: number;
  what?: string;
  code?: string;
  message?: string;
}

export interface McpLoginInput {
  url: string;
  name: string;
}

export interface McpLoginResult {
  state: "open" | "connected" | "waiting";
  id: string;
  name: string;
  url?: string;
  account?: string;
  tools?: number;
}

export type ToolMode = "review" | "ask" | "always" | "never";

export interface LocalSettings {
  execution: "ask" | "always" | "never";
  egress: boolean;
  review: boolean;
  /** Category to switch; only false switches off. */
  channels: Record<string, boolean>;
  /** `here` are those of `ask` that were written for other Bots than those that are joined: they hold on this computer. */
  rules: { ask: string[]; allow: string[]; here?: string[] };
  /** Local tool id to the person's mode for it. */
  tools: Record<string, ToolMode>;
  readApps: { id: string; name: string }[];
  /** What the person had set could not be read, so that everything was switched off. */
  damaged?: boolean;
}

/** Maps are merged by key; a tool mode set to an empty value is removed. */
export type LocalChange = Partial<Omit<LocalSettings, "channels" | "rules" | "tools">> & {
  channels?: Record<string, boolean>;
  rules?: Partial<LocalSettings["rules"]>;
  tools?: Record<string, ToolMode | "" | null>;
};

export type VaultKind = "login" | "card" | "address" | "secret";

export interface VaultItem {
  id: string;
  kind: VaultKind;
  label: string;
  site?: string;
  /** Masked, for lists. */
  hint: string;
  createdAt: number;
  usedAt?: number;
}

export interface VaultInput {
  id?: string;
  kind: VaultKind;
  label: string;
  site?: string;
  values: Record<string, string>;
}

export type Permission = "accessibility" | "screenRecording";

/** An approval card. Which fields stand depends on who asks: this Mac, its app gate, or the gateway. */
export interface Approval {
  /** "exec:<id>" and "plugin:<id>" belong to the gateway, anything else to this Mac. */
  id: string;
  sessionKey?: string;
  command: string;
  category: string;
  title: string;
  detail?: string;
  code?: string;
  reason?: string;
  remark?: string;
  pause?: string;
  settings?: string;
  mustAsk?: boolean;
  candidates?: { id: string; label: string; hint: string }[];
  form?: { site: string };
  app?: string;
  system?: Permission[];
  systemOnly?: true;
  /** An `unknown` application is one that the Bot alone calls so. */
  access?: { apps: { id: string; name: string; unknown?: true }[]; reason?: string; history: boolean };
  expiresAt: number;
  /** Nobody waits for an answer any more; it stands there for the sake of what the person typed into it. */
  lapsed?: true;
  exec?: boolean;
  plugin?: { server: string; tool: string };
  always?: boolean;
}

export interface Decision {
  decision: "once" | "turn" | "always" | "app" | "never" | "deny";
  choice?: string;
  values?: { label: string; username: string; password: string };
}

export interface TrailEntry {
  id: string;
  sessionKey?: string;
  command: string;
  category: string;
  outcome: "allowed" | "auto" | "turn" | "lease" | "denied" | "never" | "failed" | "missed";
  title: string;
  at: number;
}

export type NodeStatus = "off" | "connecting" | "online" | "failed";

export interface ScreenPermissions {
  accessibility: boolean;
  screenRecording: boolean;
  restarted?: boolean;
}

export interface ScreenGrant {
  agentId: string;
  app: string;
  name: string;
  until: number;
}

export interface MeetingLine {
  who: "me" | "them";
  text: string;
  /** From the start of the recording. */
  at: number;
}

export interface MeetingState {
  id: string;
  title: string;
  bot?: string;
  startedAt: number;
  status: "starting" | "recording" | "stopping";
  lines: MeetingLine[];
  partial: { me?: string; them?: string };
  mic: boolean;
  system: boolean;
  levels: { me: number; them: number };
  warnings: string[];
  asking?: "speech" | "microphone";
  error?: string;
  /** Nothing more will be heard or written down; `error` tells why it is still shown. */
  over?: boolean;
  /** The record is saved, and nobody has got it yet. */
  kept?: boolean;
}

export interface MeetingRecord {
  id: string;
  title: string;
  bot?: string;
  startedAt: number;
  endedAt: number;
  lines: MeetingLine[];
  by: "user" | "bot";
}

export interface MeetingSummary {
  id: string;
  title: string;
  bot?: string;
  startedAt: number;
  endedAt: number;
  count: number;
  preview: string;
}

export type WatchEvent =
  | { type: "phase"; phase: "opening" | "live" | "ended"; reason?: string }
  | { type: "meta"; url?: string; title?: string; targetId?: string }
  | {
      type: "frame";
      /** Base64 of one JPEG picture. */
      jpeg: string;
      pixelWidth?: number;
      pixelHeight?: number;
      url?: string;
      cssWidth?: number;
      cssHeight?: number;
    };

/** One sheet of a workbook. Its rows come as CSV: one long text reaches a page far sooner than a million cells. */
export interface SheetText {
  name: string;
  csv: string;
}

/** What the shell makes of a file that a page can't draw by itself. */
export type Conversion =
  | { kind: "html"; html: string }
  | { kind: "sheets"; sheets: SheetText[] }
  /** A JPEG. */
  | { kind: "picture"; base64: string }
  | { kind: "none" };

export type SaveOutcome = "canceled" | "saved";
