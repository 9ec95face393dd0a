import type { Clock } from "../../../shared/clock.ts";
import type { Approval, GatewayEvent, SessionInit } from "../../../shared/records.ts";
import type { Memory } from "./realm.ts";
import type { Script } from "./runs.ts";

/** What the simulated world is given; it owns no clock and no randomness. */
export interface WorldOptions {
  clock: Clock;
  /** From 0 up to, but not including, 1. */
  random(): number;
  /** Every gateway event, in order. */
  emit(event: GatewayEvent): void;
  /** Which seeds stand at the start. */
  scene?: string;
  /** What the world before this one remembered, in place of the seeds' chats. */
  before?: Memory;
  /** How a Bot answers a message, in place of its own ways; nothing leaves it to them. */
  answer?(message: string): Script | undefined;
  /** How many milliseconds an answer takes; none unless told otherwise. */
  latency?: number;
  /** Shows an approval card on this Mac and tells whether the person agreed; nobody is asked without it. */
  ask?(card: Approval): Promise<boolean>;
  /** Where the sample page of that name is served. */
  samplePage?(name: string): string;
}

/** The answer of the cloud service: an HTTP status and its JSON. */
export interface CloudReply {
  status: number;
  body?: unknown;
}

/** The simulated gateway, cloud service and device, used in process by the demo and over a wire by the loopback server. */
export interface World {
  /** Answers a gateway method; fails with the gateway's message, "unknown method: <name>" for one it lacks. */
  request(method: string, params: Record<string, unknown>): Promise<unknown>;
  /** Answers a cloud path; 404 for one it lacks. */
  cloud(path: string, init?: SessionInit): Promise<CloudReply>;
  /** The bytes behind an address that begins with "/", as the gateway serves files. */
  file(path: string): { type: string; bytes: Uint8Array } | null;
  /** What the next world may begin with; it goes on changing. */
  remember(): Memory;
  /** Ends every timer. */
  close(): void;
}
