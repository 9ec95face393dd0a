import { record } from "../shared/read.ts";

/** What the cloud service hands out for a grant: where the gateway stands and what opens its door. */
export interface SessionDescriptor {
  baseUrl?: string;
  /** A second address of the same gateway. */
  fallbackUrl?: string;
  /** Where requests to the cloud service go first. */
  controlUrl?: string;
  /** The tickets that the cloud's edge wants to see. */
  headers: Record<string, string>;
  expiresAt?: number;
  credentialsRefreshAfterSeconds?: number;
  receivedAt: number;
  /** Opens the next session. */
  refresh?: string;
  tuning?: Record<string, unknown>;
  /** "limited" for a member of somebody else's cloud computer. */
  access?: string;
  capabilities?: unknown;
  cloud?: unknown;
}

const text = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined);
const number = (value: unknown) => (typeof value === "number" ? value : undefined);

/** Reads the cloud service's answer; null when it holds no session. */
export function readDescriptor(answer: unknown, now: number): SessionDescriptor | null {
  const { headers, tuning, capabilities, cloud, ...rest } = record(answer);
  if (text(rest.baseUrl) === undefined && headers === undefined) return null;
  return {
    baseUrl: text(rest.baseUrl),
    fallbackUrl: text(rest.fallbackUrl),
    controlUrl: text(rest.controlUrl),
    headers: Object.fromEntries(
      Object.entries(record(headers)).filter(
        (entry): entry is [string, string] => typeof entry[1] === "string",
      ),
    ),
    expiresAt: number(rest.expiresAt),
    credentialsRefreshAfterSeconds: number(rest.credentialsRefreshAfterSeconds),
    receivedAt: now,
    refresh: text(rest.refresh),
    tuning: record(tuning),
    access: text(rest.access),
    capabilities,
    cloud,
  };
}
