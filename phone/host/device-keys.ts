/*
 * Gives the phone its Ed25519 identity and the hooks by which the gateway's client identifies the
 * device, signs for it and keeps its tokens. Key and tokens live in the keeper's record; both are
 * read from there at each call, so what another writer stored there is seen. A key is generated
 * only when the record has none.
 */
import type { DeviceHooks, DeviceIdentity } from "../../src/gateway/connect.ts";
import { fromBase64Url, toBase64Url } from "./base64.ts";
import type { PhoneKey, RecordKeeper } from "./record.ts";

async function makeKey(): Promise<PhoneKey> {
  const pair = (await crypto.subtle.generateKey("Ed25519", true, ["sign", "verify"])) as CryptoKeyPair;
  const raw = await crypto.subtle.exportKey("raw", pair.publicKey);
  // The id is the digest of the raw public key: 32 bytes, written as 64 hex digits. The padding
  // turns a byte of 10 into "0a"; without it ids would vary in length.
  const id = new Uint8Array(await crypto.subtle.digest("SHA-256", raw));
  return {
    deviceId: [...id].map((byte) => byte.toString(16).padStart(2, "0")).join(""),
    publicKey: toBase64Url(raw),
    privateKey: toBase64Url(await crypto.subtle.exportKey("pkcs8", pair.privateKey)),
  };
}

/** This phone's key, made when it is first needed and never again. */
export function deviceKeys(keeper: RecordKeeper): () => Promise<PhoneKey> {
  let making: Promise<PhoneKey> | undefined;
  return async () => {
    const known = keeper.read().key;
    if (known) return known;
    // Calls that overlap wait for the same pair; otherwise each would generate its own.
    making ??= makeKey().then((key) => {
      // Another tab may have been first.
      keeper.write((record) => (record.key ? record : { ...record, key }));
      return keeper.read().key ?? key;
    });
    return making;
  };
}

async function sign(privateKey: string, text: string): Promise<string> {
  const key = await crypto.subtle.importKey("pkcs8", fromBase64Url(privateKey), "Ed25519", false, ["sign"]);
  return toBase64Url(await crypto.subtle.sign("Ed25519", key, new TextEncoder().encode(text)));
}

/** How the gateway's client signs for this phone. The keys stay in base64url where other devices have PEM. */
export function deviceHooks(keeper: RecordKeeper, key: () => Promise<PhoneKey>): DeviceHooks {
  const entry = ({ deviceId, role }: { deviceId: string; role: string }) => `${deviceId}:${role}`;
  return {
    async loadOrCreateDeviceIdentity(): Promise<DeviceIdentity> {
      const { deviceId, publicKey, privateKey } = await key();
      return { deviceId, publicKeyPem: publicKey, privateKeyPem: privateKey };
    },
    signDevicePayload: sign,
    // Nothing to convert: the identity above already hands out the raw key in base64url as
    // `publicKeyPem`.
    publicKeyRawBase64UrlFromPem: (publicKey) => publicKey,
    loadDeviceAuthToken: (of) => keeper.read().tokens?.[entry(of)] ?? null,
    storeDeviceAuthToken({ token, scopes, ...of }) {
      keeper.write((record) => ({ ...record, tokens: { ...record.tokens, [entry(of)]: { token, scopes } } }));
    },
    clearDeviceAuthToken(of) {
      keeper.write((record) => {
        // The rest pattern copies the tokens of other devices and roles and leaves out this one.
        const { [entry(of)]: _, ...tokens } = record.tokens ?? {};
        return { ...record, tokens };
      });
    },
  };
}
