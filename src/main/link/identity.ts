import { createHash, createPublicKey, generateKeyPairSync, sign } from "node:crypto";
import type { DeviceHooks, DeviceIdentity, Role } from "../../gateway/connect.ts";
import type { Place } from "../../shared/records.ts";
import type { Vault } from "./vault.ts";

const rawKey = (pem: string): string => createPublicKey(pem).export({ format: "jwk" }).x ?? "";

/** A new device: its key pair, and the name that follows from it. */
export function newIdentity(): DeviceIdentity {
  const { publicKey, privateKey } = generateKeyPairSync("ed25519", {
    publicKeyEncoding: { type: "spki", format: "pem" },
    privateKeyEncoding: { type: "pkcs8", format: "pem" },
  });
  const deviceId = createHash("sha256").update(rawKey(publicKey), "base64url").digest("hex");
  return { deviceId, publicKeyPem: publicKey, privateKeyPem: privateKey };
}

/** How a device proves its key. */
export const signing: Pick<DeviceHooks, "signDevicePayload" | "publicKeyRawBase64UrlFromPem"> = {
  signDevicePayload: (pem, payload) => sign(null, Buffer.from(payload), pem).toString("base64url"),
  publicKeyRawBase64UrlFromPem: rawKey,
};

export type Who = "identity" | "nodeIdentity";

/** This computer as gateways know it: as a client, or as a device that Bots may use. Made at first use. */
export function identityOf(vault: Vault, who: Who): DeviceIdentity {
  const known = vault.read()[who];
  if (known) return known;
  const identity = newIdentity();
  vault.write((keys) => ({ ...keys, [who]: identity }));
  return identity;
}

/** What the gateway client signs with, and where it keeps the tokens of the gateway at that place. */
export function deviceHooks(vault: Vault, who: Who, place: Place): DeviceHooks {
  const keyOf = ({ deviceId, role }: { deviceId: string; role: Role }) =>
    `${place === "local" ? "local:" : ""}${deviceId}:${role}`;
  return {
    loadOrCreateDeviceIdentity: () => identityOf(vault, who),
    ...signing,
    loadDeviceAuthToken: (entry) => vault.read().tokens?.[keyOf(entry)] ?? null,
    storeDeviceAuthToken(entry) {
      const { token, scopes, expectedToken } = entry;
      const key = keyOf(entry);
      vault.write((keys) => {
        const stored = keys.tokens?.[key]?.token;
        const expected = expectedToken === undefined || (expectedToken ?? undefined) === stored;
        return expected ? { ...keys, tokens: { ...keys.tokens, [key]: { token, scopes } } } : keys;
      });
    },
    clearDeviceAuthToken(entry) {
      const { expectedToken } = entry;
      const key = keyOf(entry);
      vault.write((keys) => {
        const { [key]: stored, ...tokens } = keys.tokens ?? {};
        const expected = expectedToken === undefined || expectedToken === (stored?.token ?? null);
        return stored && expected ? { ...keys, tokens } : keys;
      });
    },
  };
}
