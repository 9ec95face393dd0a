import { list, record, shape, string } from "../shared/read.ts";

/** An Ed25519 key pair; the id is the SHA-256 of the raw public key in lower-case hex. */
export interface DeviceIdentity {
  deviceId: string;
  publicKeyPem: string;
  privateKeyPem: string;
}

const readToken = shape({ token: string, scopes: (value) => list(value).map(string).filter(Boolean) });

export type DeviceAuthToken = ReturnType<typeof readToken>;

/** Tokens that were kept, by whatever name. */
export const readTokens = (value: unknown): Record<string, DeviceAuthToken> =>
  Object.fromEntries(
    Object.entries(record(value))
      .map(([name, entry]) => [name, readToken(entry)] as const)
      .filter(([, { token }]) => token),
  );

export type Role = "operator" | "node";

type Later<T> = T | Promise<T>;

/** How the client signs, and where it keeps the tokens that the gateway issues to this device. */
export interface DeviceHooks {
  loadOrCreateDeviceIdentity(): Later<DeviceIdentity>;
  /** The Ed25519 signature of the text's UTF-8 bytes, in base64url without padding. */
  signDevicePayload(privateKeyPem: string, payload: string): Later<string>;
  /** The raw 32-byte key in base64url without padding. */
  publicKeyRawBase64UrlFromPem(publicKeyPem: string): Later<string>;
  loadDeviceAuthToken(entry: { deviceId: string; role: Role }): Later<DeviceAuthToken | null>;
  /** With `expectedToken` only while that token is the stored one; null stands for none. */
  storeDeviceAuthToken(entry: {
    deviceId: string;
    role: Role;
    token: string;
    scopes: string[];
    expectedToken?: string | null;
  }): Later<void>;
  clearDeviceAuthToken(entry: { deviceId: string; role: Role; expectedToken?: string | null }): Later<void>;
}

/** Who connects, as what, and with which credentials. */
export interface ConnectOptions {
  url: string;
  /** Credentials of a setup code, or a local gateway's own token. Without one the stored device token is offered. */
  bootstrapToken?: string;
  token?: string;
  password?: string;
  preferBootstrapToken?: boolean;
  /** Headers of the upgrade request. */
  edgeAuthHeaders?: Record<string, string>;
  clientName: string;
  clientDisplayName: string;
  clientVersion: string;
  platform: string;
  deviceFamily: string;
  mode: "ui" | "node";
  role: Role;
  scopes: string[];
  /** Asks for exactly the scopes stored with the device token, where there are any. */
  preferStoredScopes?: boolean;
  caps: string[];
  commands?: string[];
  permissions?: Record<string, boolean>;
  userAgent?: string;
  minProtocol: number;
  maxProtocol: number;
  deviceIdentity?: DeviceIdentity;
  hostDeps: DeviceHooks;
}
