// The gateway itself: its configuration, channels, devices, usage, and the Bots' browser.

interface McpServer {
  url: string;
  transport: "sse" | "streamable-http";
  /** A secret stands here as "${<variable>}", never itself. */
  headers?: Readonly<Record<string, string>>;
}

/** A stored secret, named by the variable that holds it. */
export interface SecretRef {
  source: "env";
  provider: "default";
  id: string;
}

/** A Bot's account on Slack, Telegram or Discord. */
export interface ChannelSettings {
  /** Only false switches off. */
  enabled?: boolean;
  name?: string;
  dmPolicy?: "pairing";
  groupPolicy?: "open";
  mode?: "socket";
  botToken?: SecretRef;
  appToken?: SecretRef;
  token?: SecretRef;
}

/** Which Bot answers on which account. */
export interface Binding {
  agentId: string;
  match: { channel: string; accountId: string };
  comment?: string;
}

/** What the application reads and writes of the configuration; a gateway's holds much more. */
export interface GatewayConfig {
  agents?: { defaults?: { userTimezone?: string; model?: { primary?: string } } };
  mcp?: { servers?: Readonly<Record<string, McpServer>> };
  /** By kind: "slack", "telegram", "discord". */
  channels?: Readonly<
    Record<string, { enabled?: boolean; accounts?: Readonly<Record<string, ChannelSettings>> }>
  >;
  bindings?: readonly Binding[];
}

interface ChannelAccount {
  accountId: string;
  running: boolean;
  connected?: boolean;
  lastError?: string;
}

/** Somebody wrote to a Bot through a channel for the first time. */
interface ChannelPairing {
  requestId: string;
  channel: string;
  accountId: string;
  senderId: string;
  senderLabel?: string;
  /** Some gateways say `id` and `metadata.name` instead. */
  id?: string;
  metadata?: { name?: string };
}

interface UsageTotals {
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
  totalTokens: number;
  totalCost: number;
  missingCostEntries: number;
}

type ChannelAnswer = Pick<ChannelPairing, "channel" | "accountId" | "requestId">;

/** A request to the Bot's browser. */
interface BrowserRequest<Verb, Path> {
  method: Verb;
  path: Path;
  timeoutMs: number;
}

interface ClickInput {
  kind: "clickCoords";
  x: number;
  y: number;
}

export type BrowserInput = ClickInput | { kind: "insertText"; text: string } | { kind: "press"; key: string };

/** Everything that the Bot's browser is asked. */
export type BrowserParams =
  | (BrowserRequest<"POST", "/screencast"> & {
      body: { maxWidth: number; maxHeight: number; quality: number };
    })
  /** Look, take, give back. */
  | BrowserRequest<"GET" | "POST" | "DELETE", "/control">
  | BrowserRequest<"GET", "/tabs">
  | (BrowserRequest<"POST", "/tabs/open"> & { body: { url: string } })
  | (BrowserRequest<"POST", "/screenshot"> & { body: { labels: true; type: "jpeg"; targetId?: string } })
  | (BrowserRequest<"POST", "/operator/input"> & {
      query: { operatorInput: true };
      body: { targetId?: string; inputs: readonly BrowserInput[] };
    })
  /** Holds secrets: never logged. */
  | (BrowserRequest<"POST", "/act"> & {
      body: {
        kind: "fill";
        fields: readonly { ref: string; type: "text"; value: string }[];
        targetId?: string;
      };
    });

/** What the Bot's browser answers, by request; `error` and `code` say why it didn't. */
export interface BrowserReply {
  error?: string;
  /** "SCREENCAST_UNSUPPORTED". */
  code?: string;
  /** /screencast: a socket on the gateway's host. */
  wsPath?: string;
  /** /screencast and /tabs/open. */
  url?: string;
  targetId?: string;
  /** /control. */
  byYou?: boolean;
  controlled?: boolean;
  /** /tabs. */
  tabs?: readonly { targetId: string; url: string }[];
  /** /screenshot: what can be clicked, in the page's own pixels. */
  annotations?: readonly {
    /** As the Bot names it. */
    ref?: string;
    role: string;
    name: string;
    box: { x: number; y: number; width: number; height: number };
  }[];
}

export interface SettingsMethods {
  /** `sourceConfig` is what was written; `config` has the defaults, too. */
  "config.get": () => { hash?: string; config: GatewayConfig; sourceConfig?: GatewayConfig };
  /** `raw` is the JSON text of a merge patch, in which null removes. Refuses an old `baseHash`. */
  "config.patch": (params: {
    raw: string;
    note: string;
    baseHash?: string;
    /** Lists and records that are replaced, not merged. */
    replacePaths?: readonly string[];
  }) => void;
  "models.list": (params: { view: "configured" }) => {
    models: readonly { id: string; name: string; provider: string }[];
  };

  /** A kind that was just set up appears only after a restart; fails while restarting. */
  "channels.status": (params: { probe: false }) => {
    channelAccounts: Readonly<Record<string, readonly ChannelAccount[]>>;
  };
  "channels.pairing.list": () => { requests: readonly ChannelPairing[] };
  "channels.pairing.approve": (params: ChannelAnswer) => void;
  "channels.pairing.dismiss": (params: ChannelAnswer) => void;

  "node.list": () => { nodes: readonly { nodeId: string; displayName: string }[] };
  /** A code for another device, or with "node" for this Mac's own connection as a device. */
  "device.pair.setupCode": (params: { includeQr?: false; bootstrapProfile?: "node"; publicUrl?: string }) => {
    setupCode: string;
    expiresAtMs?: number;
  };
  "device.pair.list": () => { pending: readonly { requestId: string; deviceId: string }[] };
  "device.pair.approve": (params: { requestId: string }) => void;
  "node.pair.list": () => { pending: readonly { requestId: string; nodeId: string }[] };
  "node.pair.approve": (params: { requestId: string }) => void;
  /** This Mac's answer to "node.invoke.request"; `payloadJSON` is a text. */
  "node.invoke.result": (params: {
    id: string;
    nodeId: string;
    ok: boolean;
    payloadJSON?: string;
    error?: { code: string; message: string };
  }) => void;

  "sessions.usage": (params: {
    agentScope: "all";
    range: "7d" | "30d" | "90d";
    mode: "gateway";
    limit: 1;
  }) => {
    totals: UsageTotals;
    aggregates: {
      messages: { total: number };
      daily: readonly { date: string; tokens: number }[];
      byAgent: readonly { agentId: string; totals: Partial<UsageTotals> }[];
      byModel: readonly { model: string; totals: Partial<UsageTotals>; count?: number }[];
    };
  };
  "usage.status": () => {
    providers: readonly {
      provider?: string;
      windows: readonly { label: string; usedPercent: number; resetAt?: number }[];
    }[];
  };

  /** The reply may stand under `body`. Fails with "no tab" or "not running". */
  "browser.request": (params: BrowserParams) => BrowserReply & { body?: BrowserReply };
}
