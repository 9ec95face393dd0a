// Signing in, the cloud computer, the person's devices and plan.

import { amount, flag, given, number, shape, string } from "../read.ts";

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

export const readAccountPlan = shape({
  /** Of the ids "owner" and "trial" are known. */
  plan: shape({ id: string, name: string, priceUsd: amount }),
  managed: flag,
  status: string,
  periodEnd: amount,
  cancelAt: number,
  credits: given(
    shape({ used: amount, weekly: amount, extra: amount, extraExpiresAt: number, useExtra: flag }),
  ),
  percent: amount,
  resetsAt: amount,
  blocked: Boolean,
  billingUrl: (value) => (/^https?:\/\//i.test(string(value)) ? string(value) : ""),
  usage: shape({ requests: amount, computeHours: amount }),
});

export type AccountPlan = ReturnType<typeof readAccountPlan>;

export const readMachine = shape({
  machineId: string,
  label: string,
  /** "ios" for a phone. */
  kind: string,
  connected: flag,
  lastHeartbeatAt: amount,
});

export type Machine = ReturnType<typeof readMachine>;

export const readBackup = shape({
  id: string,
  /** "latest", "previous" or "undo", the state before the last return. */
  kind: string,
  savedAt: amount,
  /** In bytes. */
  size: amount,
});

export type Backup = ReturnType<typeof readBackup>;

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

  "GET /session/machines": () => { machines: readonly Machine[] };
  "PATCH /session/machines/:id": (body: { label: string }) => void;
  "DELETE /session/machines/:id": () => void;
  "GET /session/backups": () => { backups: readonly Backup[] };
  "GET /session/plan": () => AccountPlan;
  "POST /session/plan": (body: { useExtra: boolean }) => AccountPlan;
}
