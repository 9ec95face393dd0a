/*
 * Decides whether a connecting device gets in, as which role and with which scopes. `admit` first
 * proves the device's key against the server's challenge, then weighs the credential it offers,
 * and from both either keeps the known device, lets a new one in, or leaves a knock and refuses.
 * What was decided lives in the `Door`: its key ring holds devices with one token for each role,
 * and its knocks wait until someone calls `letIn` for them. Every refusal is thrown as a
 * `Refusal`, so a normal return means the device was admitted.
 */
import { createPublicKey, verify } from "node:crypto";
import type { Role } from "../../src/gateway/connect.ts";
import { signedText } from "../../src/gateway/handshake.ts";
import { PROTOCOL_VERSION, refusal } from "../../src/gateway/protocol.ts";
import { record, string, texts } from "../../src/shared/read.ts";
import { type Access, type Device, type Keys, secret, sha256 } from "./key-ring.ts";

/** A connection as its greeting settled it. */
export interface Admitted {
  deviceId: string;
  role: Role;
  scopes: string[];
  caps: string[];
  commands: string[];
  token: string;
}

/** A device that knocked and waits to be let in. */
interface Knock {
  requestId: string;
  deviceId: string;
  role: Role;
  name: string;
  /** What the code that it brought allows. */
  access: Access;
}

export interface Door {
  /**
   * `letIn` changes the devices in here in place, so every holder of this `Door` sees a new device
   * or token at once.
   */
  keys: Keys;
  /** A gateway on the person's own computer takes these and never asks for pairing. */
  shared: { token?: string; password?: string };
  /**
   * At most one knock stands here for a device and role. The array itself is replaced when knocks
   * are settled, so keep the `Door` and read this afresh instead of holding on to the array.
   */
  knocks: Knock[];
}

/**
 * The code is for the program at the other end to act on, and the message is for a person to read.
 */
export class Refusal extends Error {
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

/**
 * The two lists differ only in `operator.admin`, which limited access lacks.
 */
const scopesOf: Record<Access, string[]> = {
  full: ["admin", "read", "write", "approvals", "questions"].map((scope) => `operator.${scope}`),
  limited: ["read", "write", "approvals", "questions"].map((scope) => `operator.${scope}`),
};

/** Checks who connects and by what right; throws a `Refusal` that says why not. */
export function admit(
  door: Door,
  challenge: { nonce: string; timestamp: number },
  params: Record<string, unknown>,
): Admitted {
  const { minProtocol, maxProtocol } = params;
  // A missing or unreadable bound becomes NaN, and every comparison with NaN is false, so such a
  // client is refused like one with the wrong version.
  if (!(Number(minProtocol) <= PROTOCOL_VERSION && PROTOCOL_VERSION <= Number(maxProtocol)))
    throw new Refusal(refusal.protocolMismatch, "这个版本太旧或太新，网关听不懂，请更新");

  // The role and scopes are settled before the signature is checked, because the signed text is
  // rebuilt from them: a client that sends no role must have signed as "operator".
  const auth = record(params.auth);
  const role: Role = params.role === "node" ? "node" : "operator";
  const scopes = texts(params.scopes);
  const client = record(params.client);
  const deviceId = provenDevice(challenge, { ...params, client, role, scopes, auth });

  const known = door.keys.devices.find((device) => device.id === deviceId);
  // A wrong credential throws here even when the device is already known.
  const code = rightOf(door, auth, known, role);
  // A known device with a token for this role stays as it is, unless it brings a code for a
  // different access. A limited device that brings a full code is let in anew if the code admits,
  // and has to knock if it does not. `knock` never returns, so `device` is set on every path that
  // goes on.
  const device =
    known?.tokens[role] !== undefined && (!code || code.access === known.access)
      ? known
      : code?.admits
        ? letIn(door.keys, { deviceId, role, name: string(client.displayName), access: code.access })
        : knock(door, { deviceId, role, name: string(client.displayName), access: code?.access });

  // An operator is stopped by the first scope beyond its access, a node by any scope at all.
  const refused =
    role === "operator" ? scopes.find((scope) => !scopesOf[device.access].includes(scope)) : scopes[0];
  if (refused) throw new Refusal(refusal.scopeRefused, `missing scope: ${refused}`);
  const commands = texts(params.commands);
  // The comparison minds the order: "a,b" and "b,a" count as different. Commands that differ from
  // the agreed ones are noted as asked for, and a matching list clears an earlier request.
  if (commands.join() === (device.commands ?? []).join()) delete device.asks;
  else device.asks = commands;
  return {
    deviceId,
    role,
    scopes,
    caps: texts(params.caps),
    commands,
    token: device.tokens[role] ?? "",
  };
}

/** The id of the device whose key signed this very handshake. */
function provenDevice(
  challenge: { nonce: string; timestamp: number },
  claim: {
    client: Record<string, unknown>;
    role: string;
    scopes: string[];
    auth: Record<string, unknown>;
    device?: unknown;
  },
): string {
  const { id, publicKey, signature, signedAt, nonce } = record(claim.device);
  // Decoding skips characters that are not base64url instead of throwing, so the length has to be
  // checked below.
  const key = Buffer.from(string(publicKey), "base64url");
  // The text is built from the challenge's own timestamp and nonce, so a signature made for
  // another challenge does not fit. Only one credential goes into it, in this order of preference,
  // and the device must have chosen the same one when it signed.
  const signed = signedText({
    deviceId: string(id),
    clientId: string(claim.client.id),
    mode: string(claim.client.mode),
    role: claim.role,
    scopes: claim.scopes,
    signedAt: challenge.timestamp,
    token: string(claim.auth.bootstrapToken ?? claim.auth.deviceToken ?? claim.auth.token),
    nonce: challenge.nonce,
  });
  // The checks stop at the first failure, so `createPublicKey` is reached only with the 32 bytes
  // of an Ed25519 key. Comparing the hash with the id ties the id to this key. `verify` gets null
  // because Ed25519 takes no separate digest.
  const proven =
    key.length === 32 &&
    sha256(key) === id &&
    signedAt === challenge.timestamp &&
    nonce === challenge.nonce &&
    verify(
      null,
      Buffer.from(signed),
      createPublicKey({ key: { kty: "OKP", crv: "Ed25519", x: string(publicKey) }, format: "jwk" }),
      Buffer.from(string(signature), "base64url"),
    );
  if (!proven) throw new Refusal(refusal.deviceInvalid, "设备的签名不对");
  return string(id);
}

/** What the offered credential opens to a device that is not known yet. */
function rightOf(
  { keys, shared }: Door,
  auth: Record<string, unknown>,
  known: Device | undefined,
  role: Role,
): { admits: boolean; access: Access } | null {
  const { bootstrapToken, deviceToken, token, password } = auth;
  // A device token opens nothing new, so the answer is null: a known device goes on with what it
  // has, and an unknown one ends up knocking.
  if (deviceToken !== undefined) {
    if (known?.tokens[role] !== undefined && known.tokens[role] !== deviceToken)
      throw new Refusal(refusal.deviceTokenRejected, "设备的凭证过期了");
    return null;
  }
  if (bootstrapToken !== undefined) {
    // A setup stays in the ring after use, so the same code works again until it expires.
    const setup = keys.setups.find((one) => one.token === bootstrapToken && one.expiresAt > Date.now());
    if (!setup) throw new Refusal(refusal.credentialRejected, "连接码过期了，请重新取一个");
    return setup;
  }
  if (token === undefined && password === undefined) return null;
  // When a token is given it alone decides, and the password is not looked at. A shared value that
  // was never set matches nothing, since the offered one is defined here.
  const fits = token !== undefined ? token === shared.token : password === shared.password;
  if (!fits) throw new Refusal(refusal.credentialRejected, "网关的密码或令牌不对");
  return { admits: true, access: "full" };
}

/**
 * Makes or updates the device and gives it a fresh token for the role. The old token for that role
 * stops matching, while the token of the other role stays. The name is taken only when the device
 * is new.
 */
export function letIn(
  keys: Keys,
  { deviceId, role, name, access }: Pick<Knock, "deviceId" | "role" | "name" | "access">,
): Device {
  let device = keys.devices.find((one) => one.id === deviceId);
  if (!device) {
    device = { id: deviceId, name, access, tokens: {} };
    keys.devices.push(device);
  }
  device.access = access;
  device.tokens[role] = secret();
  return device;
}

/** Whoever comes back without the code is still asking for what that allows. */
function knock(
  door: Door,
  { access, ...asked }: Omit<Knock, "requestId" | "access"> & { access: Access | undefined },
): never {
  // Repeated attempts refresh the waiting knock and keep its `requestId`, so an approval under way
  // still finds it. Without a code the earlier access stays, and a first knock without one asks
  // for full access.
  const waiting = door.knocks.find((one) => one.deviceId === asked.deviceId && one.role === asked.role);
  if (waiting) Object.assign(waiting, asked, access && { access });
  else door.knocks.push({ requestId: secret(), ...asked, access: access ?? "full" });
  throw new Refusal(refusal.pairingRequired, "这台设备还没有得到允许");
}
