import { type DeviceAuthToken, type DeviceIdentity, readTokens } from "../../gateway/connect.ts";
import { keptDescriptor, type SessionDescriptor } from "../../gateway/descriptor.ts";
import { isRecord } from "../../shared/read.ts";
import type { Place } from "../../shared/records.ts";
import { readIdentity } from "./identity.ts";

/** Who this computer is to one gateway. */
export interface Identities {
  /** As a client … */
  identity?: DeviceIdentity;
  /** … and as a device that Bots may use. */
  nodeIdentity?: DeviceIdentity;
}

/** What lasts of a connection. The identities are those of the joined gateway, and another one gets others. */
export interface Keys extends Identities {
  /** Who this computer is to the gateway that runs on it. */
  local?: Identities;
  /** What gateways issued, by "<device>:<role>"; those of the gateway on this computer begin with "local:". */
  tokens?: Record<string, DeviceAuthToken>;
  /** Where the gateway runs; cloud until somebody chose. */
  place?: Place;
  /** The joined gateway's WebSocket address. */
  gateway?: string;
  /** The origin of the cloud service. */
  cloud?: string;
  descriptor?: SessionDescriptor;
}

/** Where keys are kept; nothing is written when a change answers what it was given. */
export interface KeyStore {
  read(): Readonly<Keys>;
  write(change: (keys: Readonly<Keys>) => Readonly<Keys>): Readonly<Keys>;
}

const localToken = "local:";

const isLocal = ([key]: [string, unknown]) => key.startsWith(localToken);

const address = (value: unknown, schemes: RegExp) =>
  typeof value === "string" && URL.canParse(value) && schemes.test(value) ? value : undefined;

const readIdentities = ({ identity, nodeIdentity }: Record<string, unknown>): Identities =>
  present({ identity: readIdentity(identity), nodeIdentity: readIdentity(nodeIdentity) });

const present = <T extends object>(keys: T): T =>
  Object.fromEntries(Object.entries(keys).filter(([, value]) => value !== undefined)) as T;

/** Reads stored keys; null for what is no record. */
export function readKeys(value: unknown): Keys | null {
  if (!isRecord(value)) return null;
  const { place } = value;
  const own = readIdentities(value);
  const tokens = isRecord(value.tokens) ? readTokens(value.tokens) : undefined;
  // Earlier versions were the same device to both gateways: the one on this computer goes on knowing it.
  const known = Object.keys(tokens ?? {}).some((key) => key.startsWith(localToken));
  const local = isRecord(value.local) ? readIdentities(value.local) : known ? own : undefined;
  return present({
    ...own,
    local,
    tokens,
    place: place === "local" || place === "cloud" ? place : undefined,
    gateway: address(value.gateway, /^wss?:/i),
    cloud: address(value.cloud, /^https?:/i),
    descriptor: keptDescriptor(value.descriptor),
  });
}

/**
 * What stays when the person leaves their gateway: who this computer is to the one that runs on it, and where they
 * can sign in again.
 */
export const keptAfterLeaving = ({ cloud, local, tokens }: Readonly<Keys>): Keys =>
  present({
    cloud,
    local,
    tokens: local && Object.fromEntries(Object.entries(tokens ?? {}).filter(isLocal)),
  });

const hostOf = (gateway: string | undefined) => gateway && new URL(gateway).host;

/** The keys of a gateway that is being joined. Those before it count until `commit`, and then these do. */
export class JoiningKeys implements KeyStore {
  readonly #store: KeyStore;
  #keys: Readonly<Keys> | null;

  constructor(store: KeyStore, gateway: string) {
    const { identity, nodeIdentity, ...before } = store.read();
    const same = hostOf(before.gateway) === hostOf(gateway);
    this.#store = store;
    this.#keys = same ? present({ identity, nodeIdentity }) : {};
  }

  read(): Readonly<Keys> {
    return this.#keys ?? this.#store.read();
  }

  write(change: (keys: Readonly<Keys>) => Readonly<Keys>): Readonly<Keys> {
    if (!this.#keys) return this.#store.write(change);
    this.#keys = change(this.#keys);
    return this.#keys;
  }

  commit(): void {
    const keys = this.#keys;
    if (!keys) return;
    this.#store.write((before) => {
      const { tokens, ...kept } = keptAfterLeaving(before);
      return present({ place: before.place, ...kept, ...keys, tokens: { ...tokens, ...keys.tokens } });
    });
    this.#keys = null;
  }
}
