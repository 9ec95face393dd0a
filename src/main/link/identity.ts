import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from "node:crypto";
import type { DeviceHooks, DeviceIdentity, Role } from "../../gateway/connect.ts";
import { record, string } from "../../shared/read.ts";
import type { Place } from "../../shared/records.ts";
import type { Identities, KeyStore } from "./connection-keys.ts";

const rawKey = (pem: string): string => createPublicKey(pem).export({ format: "jwk" }).x ?? "";

/** A device's name follows from its key. */
function identityWith(privateKeyPem: string): DeviceIdentity {
  const publicKeyPem = createPublicKey(privateKeyPem).export({ type: "spki", format: "pem" }).toString();
  const deviceId = createHash("sha256").update(rawKey(publicKeyPem), "base64url").digest("hex");
  return { deviceId, publicKeyPem, privateKeyPem };
}

export const newIdentity = (): DeviceIdentity =>
  identityWith(generateKeyPairSync("ed25519").privateKey.export({ type: "pkcs8", format: "pem" }).toString());

/** A stored device; nothing when its key can't sign. */
export function readIdentity(value: unknown): DeviceIdentity | undefined {
  const pem = string(record(value).privateKeyPem);
  try {
    return createPrivateKey(pem).asymmetricKeyType === "ed25519" ? identityWith(pem) : undefined;
  } catch {
    return undefined;
  }
}

/** How a device proves its key. */
export const signing: Pick<DeviceHooks, "signDevicePayload" | "publicKeyRawBase64UrlFromPem"> = {
  signDevicePayload: (pem, payload) => sign(null, Buffer.from(payload), pem).toString("base64url"),
  publicKeyRawBase64UrlFromPem: rawKey,
};

export type Who = keyof Identities;

/**
 * Who this computer is to the gateway at that place. Made at first use, for one gateway alone: it could pass on to
 * another what this computer answers to its challenge.
 */
export function identityOf(keys: KeyStore, who: Who, place: Place): DeviceIdentity {
  const stored = keys.read();
  const known = (place === "local" ? stored.local : stored)?.[who];
  if (known) return known;
  const made = { [who]: newIdentity() } as Required<Identities>;
  keys.write((stored) =>
    place === "local" ? { ...stored, local: { ...stored.local, ...made } } : { ...stored, ...made },
  );
  return made[who];
}

/** What the gateway client signs with, and where it keeps the tokens of the gateway at that place. */
export function deviceHooks(keys: KeyStore, who: Who, place: Place): DeviceHooks {
  const keyOf = ({ deviceId, role }: { deviceId: string; role: Role }) =>
    `${place === "local" ? "local:" : ""}${deviceId}:${role}`;
  return {
    loadOrCreateDeviceIdentity: () => identityOf(keys, who, place),
    ...signing,
    loadDeviceAuthToken: (entry) => keys.read().tokens?.[keyOf(entry)] ?? null,
    storeDeviceAuthToken(entry) {
      const { token, scopes, expectedToken } = entry;
      const key = keyOf(entry);
      keys.write((stored) => {
        const before = stored.tokens?.[key]?.token;
        const expected = expectedToken === undefined || (expectedToken ?? undefined) === before;
        return expected ? { ...stored, tokens: { ...stored.tokens, [key]: { token, scopes } } } : stored;
      });
    },
    clearDeviceAuthToken(entry) {
      const { expectedToken } = entry;
      const key = keyOf(entry);
      keys.write((stored) => {
        const { [key]: before, ...tokens } = stored.tokens ?? {};
        const expected = expectedToken === undefined || expectedToken === (before?.token ?? null);
        return before && expected ? { ...stored, tokens } : stored;
      });
    },
  };
}
