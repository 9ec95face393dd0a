// Signing in, the cloud computer, the person's devices and plan.

/** What a session with the cloud service stands on. */
export interface SessionDescriptor {
  baseUrl: string;
  fallbackUrl?: string;
  controlUrl?: string;
  headers: Readonly<Record<string, string>>;
  expiresAt: number;
  credentialsRefreshAfterSeconds?: number;
  refresh?: string;
  tuning?: { "reconnect.failuresBeforeRefresh"?: number };
  /** "limited" for a member. */
  access?: string;
  capabilities?: unknown;
  cloud?: unknown;
}

export type RunState = "running" | "asleep" | "preparing";

export interface AccountPlan {
  plan: { id: "owner" | "trial" | (string & {}); name: string; priceUsd: number };
  managed: boolean;
  status: string;
  periodEnd: number;
  cancelAt?: number;
  credits?: { used: number; weekly: number; extra: number; extraExpiresAt?: number; useExtra: boolean };
  percent: number;
  resetsAt: number;
  blocked?: boolean;
  billingUrl: string;
  usage: { requests: number; computeHours: number };
}

export interface AccountPaths {
  "POST /session": (body: { grant: string } | { refresh: string }) => SessionDescriptor;
  "GET /session/status": () => {
    runState: RunState;
    version: { image: string; latestImage: string; vezuzido: string };
  };
  "POST /session/warm": () => void;
  /** Fails for a member and where the owner must approve by hand. */
  "POST /session/pair": (body: { deviceId: string }) => { approved: boolean };
  /** For another device of the person. */
  "POST /session/grant": (body: object) => { grant: string; expiresAt?: number };
  /** For somebody else. */
  "POST /session/invite": (body: object) => { code: string; expiresAt: number };
  "POST /connect/apple/native/start": () => { state: string; nonce: string };
  "POST /connect/apple/native": (body: { state: string; identityToken: string }) => {
    code?: string;
    reason?: string;
  };

  /** `cloud` false: not in the plan; `open` false: not offered. */
  "GET /session/place": () => { place: "local" | "cloud"; online: boolean; cloud?: boolean; open?: boolean };
  "POST /session/place": (body: { place: "local" | "cloud" }) => { place: "local" | "cloud" };
  "POST /session/host": () => { credential: string; relay: string };
  /** The gateway drops, and the computer is preparing for a while. */
  "POST /session/restart?mode=update": () => void;
  "POST /session/restart?mode=reset": () => void;
  "POST /session/restart?mode=reset&backup=:id": () => void;

  "GET /session/machines": () => {
    machines: readonly {
      machineId: string;
      label: string;
      kind: "ios" | (string & {});
      connected: boolean;
      lastHeartbeatAt: number;
    }[];
  };
  "PATCH /session/machines/:id": (body: { label: string }) => void;
  "DELETE /session/machines/:id": () => void;
  "GET /session/backups": () => {
    backups: readonly {
      id: string;
      kind: "latest" | "previous" | "undo" | (string & {});
      savedAt: number;
      size?: number;
    }[];
  };
  "GET /session/plan": () => AccountPlan;
  "POST /session/plan": (body: { useExtra: boolean }) => AccountPlan;
}
