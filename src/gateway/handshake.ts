/*
 * Builds the signed answer to a gateway's connect challenge and reads the greeting that comes
 * back. `introduce` needs the device first, then its stored token, and from both settles the
 * credential and scopes that are signed together with the nonce. The same values go into the
 * request beside the signature, so the two must not drift apart. The result also keeps the stored
 * token, which the client later passes as the expected one when it replaces or clears it.
 */
import type { Clock } from "../shared/clock.ts";
import { needing, number, record, shape, string, texts } from "../shared/read.ts";
import type { ConnectOptions, DeviceAuthToken, DeviceIdentity } from "./connect.ts";

/**
 * Without a nonce this gives null, on which the client hangs up; the timestamp may be missing.
 */
export const readChallenge = needing(shape({ nonce: string, timestamp: number }), "nonce");

type Challenge = NonNullable<ReturnType<typeof readChallenge>>;

/** What the gateway says when it lets a client in. */
export interface Hello {
  /** The token that it issues to this device for this role. */
  auth?: DeviceAuthToken;
  /** In bytes, of one frame. */
  maxPayload?: number;
}

/** The connect request that answers a challenge, and what it rests on. */
export interface Introduction {
  params: Record<string, unknown>;
  device: DeviceIdentity;
  /** The device token that was stored when it was written. */
  stored: DeviceAuthToken | null;
  /**
   * True only when the stored token itself was sent. The client clears that token after a refusal
   * only then, so a rejected setup code doesn't cost the device its token.
   */
  offersStored: boolean;
}

/**
 * A field of the wrong type is left out: without `auth` the client stores nothing, and without
 * `maxPayload` it sets no limit on what it sends.
 */
export function readHello(result: unknown): Hello {
  const { auth, policy } = record(result);
  const { deviceToken: token, scopes } = record(auth);
  const { maxPayload } = record(policy);
  return {
    ...(typeof token === "string" && { auth: { token, scopes: texts(scopes) } }),
    ...(typeof maxPayload === "number" && { maxPayload }),
  };
}

/** The text that a device signs to prove who it is. */
export const signedText = (proof: {
  deviceId: string;
  clientId: string;
  mode: string;
  role: string;
  scopes: readonly string[];
  signedAt: number;
  /**
   * Empty for a password or no credential, but its place stays:
   * `v2|d|phone|ui|operator|admin,read|5||n`.
   */
  token: string;
  nonce: string;
}): string =>
  [
    "v2",
    proof.deviceId,
    proof.clientId,
    proof.mode,
    proof.role,
    proof.scopes.join(","),
    proof.signedAt,
    proof.token,
    proof.nonce,
  ].join("|");

/** One credential at most; a password is never signed. */
function credential(options: ConnectOptions, stored: DeviceAuthToken | null) {
  const { bootstrapToken, preferBootstrapToken, token, password } = options;
  // A setup code wins when preferred; otherwise it is the last resort, after token, password and
  // stored token.
  if (bootstrapToken && (preferBootstrapToken || !(token || password || stored)))
    return { auth: { bootstrapToken }, signed: bootstrapToken };
  if (token) return { auth: { token }, signed: token };
  if (password) return { auth: { password }, signed: "" };
  if (stored) return { auth: { deviceToken: stored.token }, signed: stored.token, offersStored: true };
  return { signed: "" };
}

export async function introduce(
  options: ConnectOptions,
  challenge: Challenge,
  clock: Clock,
): Promise<Introduction> {
  const { hostDeps, role, mode, clientName } = options;
  const device = options.deviceIdentity ?? (await hostDeps.loadOrCreateDeviceIdentity());
  const { deviceId } = device;
  const stored = await hostDeps.loadDeviceAuthToken({ deviceId, role });
  const { auth, signed, offersStored = false } = credential(options, stored);
  // An empty stored list falls back to the configured scopes.
  const scopes = options.preferStoredScopes && stored?.scopes.length ? stored.scopes : options.scopes;
  // The gateway's own time comes first, so a device clock that is wrong does not show in the
  // signature.
  const signedAt = challenge.timestamp ?? clock.now();
  const { nonce } = challenge;
  const text = signedText({
    deviceId,
    clientId: clientName,
    mode,
    role,
    scopes,
    signedAt,
    token: signed,
    nonce,
  });
  const params = {
    minProtocol: options.minProtocol,
    maxProtocol: options.maxProtocol,
    client: {
      id: clientName,
      version: options.clientVersion,
      platform: options.platform,
      deviceFamily: options.deviceFamily,
      mode,
      displayName: options.clientDisplayName,
    },
    role,
    scopes,
    caps: options.caps,
    commands: options.commands,
    permissions: options.permissions,
    device: {
      id: deviceId,
      publicKey: await hostDeps.publicKeyRawBase64UrlFromPem(device.publicKeyPem),
      signature: await hostDeps.signDevicePayload(device.privateKeyPem, text),
      signedAt,
      nonce,
    },
    auth,
    userAgent: options.userAgent,
  };
  return { params, device, stored, offersStored };
}
