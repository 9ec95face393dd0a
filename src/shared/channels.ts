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

interface Asks<F> {
  asks?: F;
}

interface Tells<Name, Value> {
  listener: Name;
  value?: Value;
}

/** A window asks this of the shell; the key is the host's member. */
const asks = <F extends (...args: never[]) => unknown>(): Asks<F> => ({});

/** The shell tells its windows this unasked; the name is the host's member that listens. */
const tells = <Name extends `on${string}`, Value>(listener: Name, _: Value): Tells<Name, Value> => ({
  listener,
});

/** Stands for a type in the table. */
const a = <T>() => undefined as T;

/** All that passes between the shell and its windows, in the order of the host's members. */
const table = {
  state: asks<() => LinkState>(),
  pair: asks<(code: string) => void>(),
  peek: asks<() => string | null>(),
  signIn: asks<(address?: string, via?: string) => SignIn | null>(),
  reopen: asks<() => void>(),
  cancelSignIn: asks<() => void>(),
  copy: asks<(text: string) => void>(),
  unpair: asks<() => void>(),
  reconnect: asks<() => void>(),
  call: asks<(method: string, params?: Record<string, unknown>) => unknown>(),
  session: asks<(path: string, init?: SessionInit) => unknown>(),
  save: asks<(sessionKey: string, artifactId: string, name: string) => SaveOutcome | "opened">(),
  read: asks<(sessionKey: string, artifactId: string) => string>(),
  inbound: asks<(ref: string) => string>(),
  preview: asks<(url: string) => LinkPreview>(),
  mcpLogin: asks<(input: McpLoginInput) => McpLoginResult>(),
  popOut: asks<(id: string) => void>(),
  info: asks<() => HostInfo>(),
  local: asks<() => LocalSettings>(),
  setLocal: asks<(change: LocalChange) => LocalSettings>(),
  vaultList: asks<() => VaultItem[]>(),
  vaultPut: asks<(item: VaultInput) => VaultItem>(),
  vaultDelete: asks<(id: string) => void>(),
  decide: asks<(id: string, decision: Decision) => void>(),
  approval: tells("onApproval", a<Approval>()),
  trail: tells("onTrail", a<TrailEntry>()),
  node: tells("onNode", a<NodeStatus>()),
  watch: asks<(on: boolean) => void>(),
  watched: tells("onWatch", a<WatchEvent>()),
  stateChanged: tells("onState", a<LinkState>()),
  event: tells("onEvent", a<GatewayEvent>()),
  place: asks<() => PlaceStatus>(),
  usePlace: asks<(place: Place) => PlaceStatus>(),
  placeChanged: tells("onPlace", a<PlaceStatus>()),
  hostAction: asks<(action: HostAction) => PlaceStatus>(),
  /** An app link; to the main window alone. */
  open: tells("onOpen", a<string>()),
  saveText: asks<(name: string, text: string) => SaveOutcome>(),
  saveBytes: asks<(name: string, base64: string) => SaveOutcome>(),
  copyImage: asks<(base64: string) => void>(),
  workspaceRead: asks<(sessionKey: string, path: string) => string>(),
  workspaceSave: asks<(sessionKey: string, path: string, name: string) => SaveOutcome>(),
  workspaceReveal: asks<(sessionKey: string, path: string) => boolean>(),
  quickLook: asks<(name: string, base64: string) => void>(),
  convert: asks<(name: string, base64: string) => Conversion>(),
  quick: asks<() => QuickStatus>(),
  setQuick: asks<(change: Partial<QuickPrefs>) => QuickStatus>(),
  quickHide: asks<() => void>(),
  quickSize: asks<(height: number) => void>(),
  quickOpen: asks<(id: string) => void>(),
  /** To the quick-chat panel alone. */
  quickShown: tells("onQuickShown", a<undefined>()),
  reportTray: asks<(items: TrayItem[]) => void>(),
  captureScreen: asks<() => ScreenCapture | null>(),
  screenAccess: asks<() => ScreenPermissions | null>(),
  screenGrant: asks<(pane: string) => void>(),
  appIcon: asks<(app: string) => string | null>(),
  screenApps: asks<() => { id: string; name: string }[]>(),
  screenGrants: asks<() => ScreenGrant[]>(),
  screenRevoke: asks<(agentId: string, app: string) => void>(),
  dictate: asks<(locale: string) => string>(),
  stopDictate: asks<(id: string) => void>(),
  dictation: tells("onDictate", a<DictationEvent>()),
  meeting: asks<() => MeetingState | null>(),
  meetingStart: asks<(options: { title?: string; bot?: string }) => MeetingState>(),
  /** Ends the recording. It is offered until somebody has its record, which is told by the id. */
  meetingStop: asks<(taken?: string) => MeetingRecord | null>(),
  meetings: asks<() => MeetingSummary[]>(),
  meetingRecord: asks<(id: string) => MeetingRecord | null>(),
  meetingDelete: asks<(id: string) => void>(),
  meetingChanged: tells("onMeeting", a<MeetingState | null>()),
  update: asks<() => UpdateState>(),
  checkUpdate: asks<() => UpdateState>(),
  setUpdate: asks<(change?: UpdateChange) => UpdateState>(),
  installUpdate: asks<() => void>(),
  updateChanged: tells("onUpdate", a<UpdateState>()),
  /** Ends the application and opens it anew. */
  relaunch: asks<() => void>(),
};

type Table = typeof table;

export type RequestKey = {
  [K in keyof Table]: Table[K] extends Tells<string, unknown> ? never : K;
}[keyof Table];
export type PushKey = Exclude<keyof Table, RequestKey>;

export type Requests = { [K in RequestKey]: Table[K] extends Asks<infer F> ? F : never };
export type Pushes = { [K in PushKey]: Table[K] extends Tells<string, infer Value> ? Value : never };
type Listeners = { [K in PushKey]: Table[K] extends Tells<infer Name, unknown> ? Name : never };

export const isPush = (key: RequestKey | PushKey): key is PushKey => "listener" in table[key];

const keys = Object.keys(table) as (keyof Table)[];

/** Each key's channel: "signIn" passes on "halvex:sign-in". */
export const channels = Object.fromEntries(
  keys.map((key) => [key, `halvex:${key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`]),
) as Record<keyof Table, `halvex:${string}`>;

/** The host's member that listens to each push. */
export const listeners = Object.fromEntries(
  keys.filter(isPush).map((key) => [key, table[key].listener]),
) as Listeners;

type Asked = {
  [K in Exclude<RequestKey, "call" | "session">]: (
    ...args: Parameters<Requests[K]>
  ) => Promise<ReturnType<Requests[K]>>;
} & { call: CallGateway; session: AskCloud };
type Heard = {
  [K in PushKey as Listeners[K]]: (listener: (value: Pushes[K]) => void) => () => void;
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
  | { ok: true; value?: undefined; json: Uint8Array }
  | { ok: false; message: string };
