import { createPublicKey, verify } from "node:crypto";

export interface Release {
  /** Six digits, a point and four digits. */
  build: string;
  version: string;
  notes: string;
  zip: { path: string; size: number; sha256: string };
}

interface Signer {
  /** Ed25519, SPKI in DER, base64. */
  publicKey: string;
  /** The application's bundle identifier. */
  app: string;
  arch: string;
}

const buildForm = /^\d{6}\.\d{4}$/;

export const isBuild = (text: unknown): text is string => typeof text === "string" && buildForm.test(text);

export const isNewer = (build: string, than: string) => Number(build) > Number(than);

const text = (value: unknown) => (typeof value === "string" ? value : "");

/** The release that a manifest offers to this computer; null unless its signature and every field prove good. */
export function verifyRelease(manifest: string, { publicKey, app, arch }: Signer): Release | null {
  try {
    const { payload, signature } = JSON.parse(manifest);
    const key = createPublicKey({ key: Buffer.from(publicKey, "base64"), format: "der", type: "spki" });
    if (!verify(null, Buffer.from(payload), key, Buffer.from(signature, "base64"))) return null;
    const release = JSON.parse(payload);
    const { path, size, sha256 } = release.zip;
    const fits = release.app === app && release.platform === "darwin" && release.arch === arch;
    if (!fits || !isBuild(release.build)) return null;
    if (!text(path) || !text(sha256) || !Number.isSafeInteger(size) || size <= 0) return null;
    return {
      build: release.build,
      version: text(release.version),
      notes: text(release.notes),
      zip: { path, size, sha256 },
    };
  } catch {
    return null;
  }
}
