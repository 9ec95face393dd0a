// Signing in, the cloud computer, the person's devices and plan.

import { amount, flag, given, namedTexts, number, record, shape, string } from "../read.ts";

const asItIs = (value: unknown) => value;

/** What the cloud service hands out for a grant: where the gateway stands and what opens its door. */
export const readSession = shape({
  baseUrl: given(string),
  /** A second address of the same gateway. */
  fallbackUrl: given(string),
  /** Where requests to the cloud service go first. */
  controlUrl: given(string),
  /** The tickets that the cloud's edge wants to see. */
  headers: namedTexts,
  expiresAt: number,
  credentialsRefreshAfterSeconds: number,
  /** Opens the next session. */
  refresh: given(string),
  /** Of it "reconnect.failuresBeforeRefresh" is known. */
  tuning: given(record),
  /** "limited" for a member of somebody else's cloud computer. */
  access: given(string),
  capabilities: asItIs,
  cloud: asItIs,
});

export type Session = ReturnType<typeof readSession>;

type RunState = "running" | "asleep" | "preparing";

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
  "POST /session": (body: { grant: string } | { refresh: string }) => Session;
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
