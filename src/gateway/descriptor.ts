import { amount, given, namedTexts, number, record, shape, string } from "../shared/read.ts";

const asItIs = (value: unknown) => value;

/** What the cloud service hands out for a grant: where the gateway stands and what opens its door. */
const readSession = shape({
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
  tuning: given(record),
  /** "limited" for a member of somebody else's cloud computer. */
  access: given(string),
  capabilities: asItIs,
  cloud: asItIs,
});

export type SessionDescriptor = ReturnType<typeof readSession> & { receivedAt: number };

/** Reads the cloud service's answer; null when it holds no session. */
export function readDescriptor(answer: unknown, now: number): SessionDescriptor | null {
  const { baseUrl, headers } = record(answer);
  return string(baseUrl) || headers !== undefined ? { ...readSession(answer), receivedAt: now } : null;
}

/** One that was kept, with the time at which it came. */
export const keptDescriptor = (kept: unknown): SessionDescriptor | undefined =>
  readDescriptor(kept, amount(record(kept).receivedAt)) ?? undefined;
