import type { GatewayEvent, LinkState, Place, SessionInit } from "../../shared/records.ts";
import type { Session } from "./session.ts";

export interface LinkHooks {
  state(state: LinkState): void;
  event(event: GatewayEvent): void;
}

/** The shell's one connection to a gateway, wherever that runs. */
export interface Link {
  readonly place: Place;
  readonly state: LinkState;
  readonly session: Session | undefined;
  /** At start: takes up what was joined before, without connecting. */
  restore(): void;
  usePlace(place: Place): Promise<void>;
  /** Joins a gateway with a code. */
  pair(code: string): Promise<void>;
  start(): Promise<void>;
  fail(reason: string): void;
  /** Changes the shown reason while nothing is joined; without one it goes. */
  note(reason?: string): void;
  reconnect(): Promise<void>;
  unpair(): Promise<void>;
  call(method: string, params?: Record<string, unknown>): Promise<unknown>;
  /** As `call`, on a connection of its own that hears no events. */
  callAside(method: string, params?: Record<string, unknown>): Promise<unknown>;
  /** Asks the cloud service, or the gateway on this computer in its place. */
  request(path: string, init?: SessionInit): Promise<unknown>;
  /** A file from the gateway's HTTP side; more than `most` bytes fail with `TooLarge`. */
  fetch(path: string, most?: number): Promise<Uint8Array>;
}
