import { generateKeyPairSync, randomBytes, sign } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { sha256 } from "./key-ring.ts";
import { zip } from "./zip.ts";

export interface Published {
  channel?: "stable" | "beta";
  /** Six digits, a point and four digits. */
  build: string;
  /** The application's bundle identifier, and the name of its bundle. */
  app: string;
  name?: string;
  /** Fields of the signed record that are to differ from what is published. */
  claims?: Record<string, unknown>;
  /** Signs with a key that nobody trusts. */
  forged?: boolean;
  /** How many bytes of the archive go out before the connection breaks, the next time. */
  breaksAfter?: number;
}

export interface Releases {
  /** The public half of this run's signing key: SPKI in DER, base64. */
  publicKey: string;
  publish(release: Published): void;
  /** The requests for archives: the path and the range asked for. */
  readonly fetched: readonly [path: string, range?: string][];
  /** True when the request was for a release and got its answer. */
  serve(request: IncomingMessage, response: ServerResponse): boolean;
}

const infoList = (app: string, build: string) => `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
  <key>CFBundleIdentifier</key><string>${app}</string>
  <key>CFBundleVersion</key>
  <string>${build}</string>
</dict></plist>
`;

/** The files of a made-up application bundle. */
export const bundleFiles = (app: string, build: string): Record<string, string | Uint8Array> => ({
  "Contents/Info.plist": infoList(app, build),
  "Contents/MacOS/Halvex Bot": `program of ${build}\n`,
  "Contents/Resources/app.data": randomBytes(100_000),
});

/** Signed releases of the application for a Mac, as the cloud service publishes them. */
export function createReleases(): Releases {
  const trusted = generateKeyPairSync("ed25519");
  const manifests = new Map<string, string>();
  const archives = new Map<string, { bytes: Buffer; breaksAfter?: number }>();
  const fetched: [string, string?][] = [];

  function publish({ channel = "stable", build, app, name = "Halvex Bot.app", ...how }: Published): void {
    const path = `releases/mac/${build}.zip`;
    const files = Object.entries(bundleFiles(app, build)).map(([file, content]) => [
      `${name}/${file}`,
      content,
    ]);
    const bytes = zip(Object.fromEntries(files));
    const payload = JSON.stringify({
      app,
      platform: "darwin",
      arch: process.arch,
      build,
      version: `1.0 (${build})`,
      notes: "修了几处小问题",
      zip: { path, size: bytes.length, sha256: sha256(bytes) },
      ...how.claims,
    });
    const key = how.forged ? generateKeyPairSync("ed25519").privateKey : trusted.privateKey;
    const signature = sign(null, Buffer.from(payload), key).toString("base64");
    manifests.set(`/releases/mac/${channel}.json`, JSON.stringify({ payload, signature }));
    archives.set(`/${path}`, { bytes, breaksAfter: how.breaksAfter });
  }

  function serve(request: IncomingMessage, response: ServerResponse): boolean {
    const { pathname: path } = new URL(request.url ?? "/", "http://here");
    const manifest = manifests.get(path);
    const archive = archives.get(path);
    if (manifest) response.writeHead(200, { "content-type": "application/json" }).end(manifest);
    if (archive) {
      const { range } = request.headers;
      fetched.push([path, range]);
      const from = Number(range?.match(/^bytes=(\d+)-$/)?.[1] ?? 0);
      const rest = archive.bytes.subarray(from);
      response.writeHead(range ? 206 : 200, { "content-length": rest.length });
      const { breaksAfter } = archive;
      archive.breaksAfter = undefined;
      if (breaksAfter === undefined) response.end(rest);
      else response.write(rest.subarray(0, breaksAfter), () => response.destroy());
    }
    return Boolean(manifest ?? archive);
  }

  return {
    publicKey: trusted.publicKey.export({ format: "der", type: "spki" }).toString("base64"),
    publish,
    fetched,
    serve,
  };
}
