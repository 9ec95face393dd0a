import { readSession, type Session } from "../shared/cloud/account.ts";
import { amount, record, string } from "../shared/read.ts";

/** A session with the cloud service, and when it came. */
export type SessionDescriptor = Session & { receivedAt: number };

/** Reads the cloud service's answer; null when it holds no session. */
export function readDescriptor(answer: unknown, now: number): SessionDescriptor | null {
  const { baseUrl, headers } = record(answer);
  return string(baseUrl) || headers !== undefined ? { ...readSession(answer), receivedAt: now } : null;
}

/** One that was kept, with the time at which it came. */
export const keptDescriptor = (kept: unknown): SessionDescriptor | undefined =>
  readDescriptor(kept, amount(record(kept).receivedAt)) ?? undefined;
