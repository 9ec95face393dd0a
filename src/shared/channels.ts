import type { AskCloud } from "./cloud.ts";
import type { CallGateway } from "./methods.ts";
import type {
  Approval,
  Conversion,
  Decision,
  DictationEvent,
  GatewayEvent,
  HostAction,
  HostInfo,
  LinkPreview,
  LinkState,
  LocalChange,
  LocalSettings,
  McpLoginInput,
  McpLoginResult,
  MeetingRecord,
  MeetingState,
  MeetingSummary,
  NodeStatus,
  Place,
  PlaceStatus,
  QuickPrefs,
  QuickStatus,
  SaveOutcome,
  ScreenCapture,
  ScreenGrant,
  ScreenPermissions,
  SessionInit,
  SignIn,
  TrailEntry,
  TrayItem,
  UpdateChange,
  UpdateState,
  VaultInput,
  VaultItem,
  WatchEvent,
} from "./records.ts";

/** What a window asks of the shell: the name is the host's member and the key of its channel. */
export interface Requests {
  state(): LinkState;
  pair(code: string): void;
  peek(): string | null;
  signIn(address?: string, via?: string): SignIn | null;
  reopen(): void;
  cancelSignIn(): void;
  copy(text: string): void;
  unpair(): void;
  reconnect(): void;
  call(method: string, params?: Record<string, unknown>): unknown;
  session(path: string, init?: SessionInit): unknown;
  save(sessionKey: string, artifactId: string, name: string): SaveOutcome | "opened";
  read(sessionKey: string, artifactId: string): string;
  inbound(ref: string): string;
  preview(url: string): LinkPreview;
  mcpLogin(input: McpLoginInput): McpLoginResult;
  popOut(id: string): void;
  info(): HostInfo;
  local(): LocalSettings;
  setLocal(change: LocalChange): LocalSettings;
  vaultList(): VaultItem[];
  vaultPut(item: VaultInput): VaultItem;
  vaultDelete(id: string): void;
  decide(id: string, decision: Decision): void;
  watch(on: boolean): void;
  place(): PlaceStatus;
  usePlace(place: Place): PlaceStatus;
  hostAction(action: HostAction): PlaceStatus;
  saveText(name: string, text: string): SaveOutcome;
  saveBytes(name: string, base64: string): SaveOutcome;
  copyImage(base64: string): void;
  workspaceRead(sessionKey: string, path: string): string;
  workspaceSave(sessionKey: string, path: string, name: string): SaveOutcome;
  workspaceReveal(sessionKey: string, path: string): boolean;
  quickLook(name: string, base64: string): void;
  convert(name: string, base64: string): Conversion;
  quick(): QuickStatus;
  setQuick(change: Partial<QuickPrefs>): QuickStatus;
  quickHide(): void;
  quickSize(height: number): void;
  quickOpen(id: string): void;
  reportTray(items: TrayItem[]): void;
  captureScreen(): ScreenCapture | null;
  screenAccess(): ScreenPermissions | null;
  screenGrant(pane: string): void;
  appIcon(app: string): string | null;
  screenApps(): { id: string; name: string }[];
  screenGrants(): ScreenGrant[];
  screenRevoke(agentId: string, app: string): void;
  dictate(locale: string): string;
  stopDictate(id: string): void;
  meeting(): MeetingState | null;
  meetingStart(options: { title?: string; bot?: string }): MeetingState;
  meetingStop(): MeetingRecord | null;
  meetings(): MeetingSummary[];
  meetingRecord(id: string): MeetingRecord | null;
  meetingDelete(id: string): void;
  update(): UpdateState;
  checkUpdate(): UpdateState;
  setUpdate(change?: UpdateChange): UpdateState;
  installUpdate(): void;
}

/** What the shell tells its windows unasked. */
export interface Pushes {
  approval: Approval;
  trail: TrailEntry;
  node: NodeStatus;
  watched: WatchEvent;
  stateChanged: LinkState;
  event: GatewayEvent;
  placeChanged: PlaceStatus;
  /** An app link; to the main window alone. */
  open: string;
  /** To the quick-chat panel alone. */
  quickShown: undefined;
  dictation: DictationEvent;
  meetingChanged: MeetingState | null;
  updateChanged: UpdateState;
}

export type RequestKey = keyof Requests;
export type PushKey = keyof Pushes;

/** Every request and push by its channel, in the order of the host's members. */
export const channels = {
  state: "halvex:state",
  pair: "halvex:pair",
  peek: "halvex:peek",
  signIn: "halvex:sign-in",
  reopen: "halvex:reopen",
  cancelSignIn: "halvex:cancel-sign-in",
  copy: "halvex:copy",
  unpair: "halvex:unpair",
  reconnect: "halvex:reconnect",
  call: "halvex:call",
  session: "halvex:session",
  save: "halvex:save",
  read: "halvex:read",
  inbound: "halvex:inbound",
  preview: "halvex:preview",
  mcpLogin: "halvex:mcp-login",
  popOut: "halvex:pop-out",
  info: "halvex:info",
  local: "halvex:local",
  setLocal: "halvex:set-local",
  vaultList: "halvex:vault-list",
  vaultPut: "halvex:vault-put",
  vaultDelete: "halvex:vault-delete",
  decide: "halvex:decide",
  approval: "halvex:approval",
  trail: "halvex:trail",
  node: "halvex:node",
  watch: "halvex:watch",
  watched: "halvex:watched",
  stateChanged: "halvex:state-changed",
  event: "halvex:event",
  place: "halvex:place",
  usePlace: "halvex:use-place",
  placeChanged: "halvex:place-changed",
  hostAction: "halvex:host-action",
  open: "halvex:open",
  saveText: "halvex:save-text",
  saveBytes: "halvex:save-bytes",
  copyImage: "halvex:copy-image",
  workspaceRead: "halvex:workspace-read",
  workspaceSave: "halvex:workspace-save",
  workspaceReveal: "halvex:workspace-reveal",
  quickLook: "halvex:quick-look",
  convert: "halvex:convert",
  quick: "halvex:quick",
  setQuick: "halvex:set-quick",
  quickHide: "halvex:quick-hide",
  quickSize: "halvex:quick-size",
  quickOpen: "halvex:quick-open",
  quickShown: "halvex:quick-shown",
  reportTray: "halvex:report-tray",
  captureScreen: "halvex:capture-screen",
  screenAccess: "halvex:screen-access",
  screenGrant: "halvex:screen-grant",
  appIcon: "halvex:app-icon",
  screenApps: "halvex:screen-apps",
  screenGrants: "halvex:screen-grants",
  screenRevoke: "halvex:screen-revoke",
  dictate: "halvex:dictate",
  stopDictate: "halvex:stop-dictate",
  dictation: "halvex:dictation",
  meeting: "halvex:meeting",
  meetingStart: "halvex:meeting-start",
  meetingStop: "halvex:meeting-stop",
  meetings: "halvex:meetings",
  meetingRecord: "halvex:meeting-record",
  meetingDelete: "halvex:meeting-delete",
  meetingChanged: "halvex:meeting-changed",
  update: "halvex:update",
  checkUpdate: "halvex:check-update",
  setUpdate: "halvex:set-update",
  installUpdate: "halvex:install-update",
  updateChanged: "halvex:update-changed",
} as const satisfies Record<RequestKey | PushKey, `halvex:${string}`>;

/** The host's member that listens to each push. */
export const listeners = {
  approval: "onApproval",
  trail: "onTrail",
  node: "onNode",
  watched: "onWatch",
  stateChanged: "onState",
  event: "onEvent",
  placeChanged: "onPlace",
  open: "onOpen",
  quickShown: "onQuickShown",
  dictation: "onDictate",
  meetingChanged: "onMeeting",
  updateChanged: "onUpdate",
} as const satisfies Record<PushKey, `on${string}`>;

type Asked = {
  [K in Exclude<RequestKey, "call" | "session">]: (
    ...args: Parameters<Requests[K]>
  ) => Promise<ReturnType<Requests[K]>>;
} & { call: CallGateway; session: AskCloud };
type Heard = {
  [K in PushKey as (typeof listeners)[K]]: (listener: (value: Pushes[K]) => void) => () => void;
};

/** The one object through which a window page reaches everything outside itself. */
export type Host = { readonly kind: string } & Asked & Heard;

/** The handlers of the requests, wherever they run; each may settle later. */
export type Handlers = {
  [K in RequestKey]: (
    ...args: Parameters<Requests[K]>
  ) => ReturnType<Requests[K]> | Promise<ReturnType<Requests[K]>>;
};

/** The answer of every request channel; a large value comes as JSON that the shell never read. */
export type ChannelReply =
  | { ok: true; value?: unknown; json?: undefined }
  | { ok: true; json: string }
  | { ok: false; message: string };

export const isPush = (key: RequestKey | PushKey): key is PushKey => key in listeners;
