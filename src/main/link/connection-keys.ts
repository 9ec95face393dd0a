import { type DeviceAuthToken, type DeviceIdentity, readTokens } from "../../gateway/connect.ts";
import { keptDescriptor, type SessionDescriptor } from "../../gateway/descriptor.ts";
import { isRecord } from "../../shared/read.ts";
import type { Place } from "../../shared/records.ts";
import { messageOf } from "../net/error-texts.ts";
import { registrable } from "../secrets/site.ts";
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
  /** Where the gateway runs; cloud until that is decided. */
  place?: Place;
  /** Where the person wants their Bots, as long as they are on their way there. */
  moving?: Place;
  /** The gateway on this computer may still work for somebody who has left. */
  leaving?: true;
  /** The account that came with the joined gateway, or that gateway's own name. */
  account?: string;
  /** Where the Bots of each account live that this computer has had to do with, also when it was left. */
  homes?: Record<string, Place>;
  /** The joined gateway's WebSocket address. */
  gateway?: string;
  /** The origin of the cloud service. */
  cloud?: string;
  descriptor?: SessionDescriptor;
  /** The cloud service has ended the session: there was an account. */
  signedOut?: true;
  /** All this came from another computer, and the gateway has yet to let this one in. */
  moved?: true;
  /** Another gateway, which has yet to let this computer in. */
  joining?: Joining;
}

/** What the next start goes on with where somebody has to allow a computer first. */
export interface Joining {
  code: string;
  /** When the code was taken: it may run out meanwhile. */
  since: number;
  keys: Readonly<Keys>;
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

const readPlace = (value: unknown): Place | undefined =>
  value === "local" || value === "cloud" ? value : undefined;

function readHomes(value: unknown): Record<string, Place> | undefined {
  if (!isRecord(value)) return undefined;
  return Object.fromEntries(
    Object.entries(value).flatMap(([account, home]) => {
      const place = readPlace(home);
      return place ? [[account, place]] : [];
    }),
  );
}

const readIdentities = ({ identity, nodeIdentity }: Record<string, unknown>): Identities =>
  present({ identity: readIdentity(identity), nodeIdentity: readIdentity(nodeIdentity) });

const present = <T extends object>(keys: T): T =>
  Object.fromEntries(Object.entries(keys).filter(([, value]) => value !== undefined)) as T;

function readJoining(value: unknown): Joining | undefined {
  if (!isRecord(value)) return undefined;
  const { code, since } = value;
  const keys = readKeys(value.keys);
  return typeof code === "string" && typeof since === "number" && keys ? { code, since, keys } : undefined;
}

/** Reads stored keys; null for what is no record. */
export function readKeys(value: unknown): Keys | null {
  if (!isRecord(value)) return null;
  const own = readIdentities(value);
  const tokens = isRecord(value.tokens) ? readTokens(value.tokens) : undefined;
  // Earlier versions were the same device to both gateways: the one on this computer goes on knowing it.
  const known = Object.keys(tokens ?? {}).some((key) => key.startsWith(localToken));
  const local = isRecord(value.local) ? readIdentities(value.local) : known ? own : undefined;
  return present({
    ...own,
    local,
    tokens,
    place: readPlace(value.place),
    moving: readPlace(value.moving),
    leaving: value.leaving === true || undefined,
    account: typeof value.account === "string" ? value.account : undefined,
    homes: readHomes(value.homes),
    gateway: address(value.gateway, /^wss?:/i),
    cloud: address(value.cloud, /^https?:/i),
    descriptor: keptDescriptor(value.descriptor),
    signedOut: value.signedOut === true || undefined,
    moved: value.moved === true || undefined,
    joining: readJoining(value.joining),
  });
}

const hostOf = (address: string | undefined) =>
  address && URL.canParse(address) ? new URL(address).host : undefined;

/** The same program answers at both, or one owner's: on one computer each port may be somebody else's. */
function isSameSite(one: URL, other: URL): boolean {
  const [name, site] = [one, other].map(({ hostname }) => registrable(hostname));
  return one.host === other.host || (one.hostname !== other.hostname && name === site);
}

/**
 * Tells one account from another; it is the same wherever its Bots live. Nothing while no gateway is joined. Whoever
 * issues a session may name any address in it, and so passes for nobody on another site.
 */
export function accountOf({ account, descriptor, gateway }: Readonly<Keys>): string | undefined {
  const [named, issuer] = [descriptor?.baseUrl, gateway].map((url) =>
    url && URL.canParse(url) ? new URL(url) : undefined,
  );
  return account ?? (named && (!issuer || isSameSite(named, issuer)) ? named : issuer)?.host;
}

/** The person signed in with an account of their own. */
export const isOwn = ({ descriptor }: Readonly<Keys>): boolean =>
  descriptor !== undefined && descriptor.access !== "limited";

/** The Bots of the joined gateway live there from now on, and still do when the person comes back to them. */
export function living(place: Place, keys: Readonly<Keys>): Readonly<Keys> {
  const account = isOwn(keys) ? accountOf(keys) : undefined;
  if (account === undefined) return keys.place === place ? keys : { ...keys, place };
  if (keys.place === place && keys.account === account && keys.homes?.[account] === place) return keys;
  return { ...keys, place, account, homes: { ...keys.homes, [account]: place } };
}

/**
 * What stays when the person leaves their gateway: who this computer is to the one that runs on it, where they can
 * sign in again, and whose Bots live where.
 */
export const keptAfterLeaving = ({ cloud, local, tokens, homes, place }: Readonly<Keys>): Keys =>
  present({
    leaving: place === "local" || undefined,
    cloud,
    homes,
    local,
    tokens: local && Object.fromEntries(Object.entries(tokens ?? {}).filter(isLocal)),
  });

/** The same connection for a computer that the gateway doesn't know yet. */
export const asNewcomer = ({ identity, nodeIdentity, tokens, joining, ...kept }: Readonly<Keys>): Keys => ({
  ...kept,
  ...(joining && { joining: { ...joining, keys: asNewcomer(joining.keys) } }),
  tokens: Object.fromEntries(Object.entries(tokens ?? {}).filter(isLocal)),
  ...(kept.gateway !== undefined && { moved: true }),
});

/** Notes a joining in place of another one. What can't be written down ends none. */
function noteJoining(store: KeyStore, before: Joining | undefined, joining: Joining | undefined): void {
  if (before === joining) return;
  try {
    store.write((keys) => (keys.joining === before ? present({ ...keys, joining }) : keys));
  } catch (error) {
    console.warn("[link] joining not noted:", messageOf(error));
  }
}

/** Forgets the joining that was under way, unless it is the one that goes on. */
export const endJoining = (store: KeyStore, goesOn?: Joining): void =>
  noteJoining(store, store.read().joining, goesOn);

/** The keys of a gateway that is being joined. Those before it count until `commit`, and then these do. */
export class JoiningKeys implements KeyStore {
  readonly #store: KeyStore;
  #keys: Readonly<Keys> | null;
  #noted: Joining | undefined;

  /** `noted` is what an earlier run of the application has left of the same joining. */
  constructor(store: KeyStore, gateway: string, noted?: Joining) {
    const { identity, nodeIdentity, ...before } = store.read();
    const same = hostOf(before.gateway) === hostOf(gateway);
    this.#store = store;
    this.#noted = noted;
    this.#keys = noted?.keys ?? (same ? present({ identity, nodeIdentity }) : {});
  }

  /** From now on the next start can go on with it. */
  note(code: string, since: number): void {
    if (this.#keys && !this.#noted) this.#note({ code, since, keys: this.#keys });
  }

  #note(joining: Joining): void {
    noteJoining(this.#store, this.#noted, joining);
    this.#noted = joining;
  }

  read(): Readonly<Keys> {
    return this.#keys ?? this.#store.read();
  }

  write(change: (keys: Readonly<Keys>) => Readonly<Keys>): Readonly<Keys> {
    if (!this.#keys) return this.#store.write(change);
    this.#keys = change(this.#keys);
    if (this.#noted) this.#note({ ...this.#noted, keys: this.#keys });
    return this.#keys;
  }

  commit(): void {
    const keys = this.#keys;
    if (!keys) return;
    this.#store.write((before) => {
      const { tokens, ...kept } = keptAfterLeaving(before);
      const account = accountOf(keys);
      // Earlier versions didn't say whose Bots live there; the next who signs in is most likely who was there.
      const unnamed = before.account === undefined && before.place === "local" ? "local" : undefined;
      const place = account !== undefined && isOwn(keys) ? (kept.homes?.[account] ?? unnamed) : undefined;
      return present({ ...kept, ...keys, account, place, tokens: { ...tokens, ...keys.tokens } });
    });
    this.#keys = null;
  }
}
