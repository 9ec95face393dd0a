import type { SessionInit } from "../../shared/records.ts";
import type { SessionDescriptor } from "./descriptor.ts";

/** A refusal of the cloud service, or no answer at all: then the status is 0. */
export class SessionError extends Error {
  override name = "SessionError";
  readonly status: number;

  constructor(message: string, status = 0) {
    super(message);
    this.status = status;
  }
}

export type Channel = "chat" | "node";

/** The cloud session of one gateway. */
export interface Session {
  /** The gateway's address that the session was made for. */
  readonly gateway: string;
  readonly descriptor: SessionDescriptor | undefined;
  /** The gateway's WebSocket addresses, the best one first. */
  endpoints(): string[];
  /** The headers of a connection, with fresh credentials where the old ones run out. */
  headers(channel: Channel, counting?: boolean): Promise<Record<string, string>>;
  /** A counted connection was let in. */
  connected(channel: Channel): void;
  /** Asks the cloud service; the answer is its JSON, null when it is empty. */
  send(path: string, init?: SessionInit): Promise<unknown>;
}
