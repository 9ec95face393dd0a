import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream, existsSync, readdirSync, statSync } from "node:fs";
import { mkdir, readdir, rename, rm, statfs } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { Fetch } from "../net/fetch.ts";
import { identify } from "./bundle.ts";
import type { Release } from "./release.ts";
import { forgetStaged } from "./swap.ts";

export const unreachable = "连不上更新服务器，过一会儿再试";
export const unproven = "下载的更新无法校验，因此没有安装";

export const noSpace = "磁盘空间不够，没法下载更新";

const toolTime = 600_000;
/** What the archive, its content and a copy of that on another disk take, in sizes of the archive. */
const roomNeeded = 5;

/** Where updates lie until they take the application's place. */
export interface Store {
  folder: string;
  /** The bundle identifier that an update must carry. */
  app: string;
}

/** Asks for a path under the origin of updates. */
export type Get = (path: string, headers: Record<string, string>) => ReturnType<Fetch>;

/** The one application in this folder, by whatever name, if it is this build of ours. */
function applicationIn(folder: string, app: string, build: string): string | null {
  const [name, ...more] = existsSync(folder)
    ? readdirSync(folder).filter((entry) => entry.endsWith(".app"))
    : [];
  if (!name || more.length > 0) return null;
  const found = identify(join(folder, name));
  return found.app === app && found.build === build ? join(folder, name) : null;
}

/** The unpacked update of this build; null where there is none. */
export const stagedBundle = ({ folder, app }: Store, build: string): string | null =>
  applicationIn(join(folder, `staged-${build}`), app, build);

/** An earlier run has unpacked this build, and all of it has reached the disk; else nothing is left of it. */
export async function stagedBefore(
  store: Store,
  build: string,
  { codesign }: { codesign: string },
  signal: AbortSignal,
): Promise<boolean> {
  const bundle = stagedBundle(store, build);
  if (!bundle) return false;
  try {
    await runTool(codesign, ["--verify", "--deep", "--strict", bundle], signal);
    return true;
  } catch {
    signal.throwIfAborted();
    forgetStaged(store.folder, build);
    return false;
  }
}

/** How many bytes this disk still takes. */
async function roomIn(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}

/** Fails where the update would leave no room for what the person writes. */
export async function proveRoom({ folder }: Store, { build, zip }: Release, room = roomIn): Promise<void> {
  await mkdir(folder, { recursive: true });
  const brought = [`${build}.zip`, `${build}.zip.part`].map(
    (file) => statSync(join(folder, file), { throwIfNoEntry: false })?.size ?? 0,
  );
  const missing = roomNeeded * zip.size - Math.max(...brought) - (await room(folder));
  if (missing > 0) throw new Error(`${noSpace}，还差 ${Math.ceil(missing / 1_000_000)} MB`);
}

/** A transfer has brought a part of an archive. */
export const hasBegun = ({ folder }: Store): boolean =>
  existsSync(folder) && readdirSync(folder).some((entry) => entry.endsWith(".part"));

/** Brings the archive into the folder, going on where an earlier transfer broke off. */
export async function fetchArchive(
  { folder }: Store,
  { build, zip }: Release,
  get: Get,
  progress: (share: number) => void,
  signal: AbortSignal,
): Promise<string> {
  const archive = join(folder, `${build}.zip`);
  const part = `${archive}.part`;
  if (existsSync(archive)) return archive;
  let have = existsSync(part) ? statSync(part).size : 0;
  if (have !== zip.size) {
    const rest = have > 0 && have < zip.size;
    const response = await get(zip.path, rest ? { range: `bytes=${have}-` } : {});
    const { ok, body, status } = response;
    if (!ok || !body) throw new Error(`下载失败（${status}）`);
    const resumed = rest && status === 206;
    if (!resumed) have = 0;
    const pieces = async function* () {
      for await (const piece of received(body)) {
        have += piece.length;
        if (have > zip.size) throw new Error(unproven);
        progress(have / zip.size);
        yield piece;
      }
    };
    const file = createWriteStream(part, { flags: resumed ? "a" : "w" });
    await pipeline(pieces, file, { signal }).catch(async (error: NodeJS.ErrnoException) => {
      if (error.code === "ENOSPC") await rm(part, { force: true });
      throw error;
    });
  }
  await rename(part, archive);
  return archive;
}

/** Fails and removes the archive unless it holds the very bytes that the release names. */
export async function proveArchive(archive: string, { zip }: Release, signal: AbortSignal): Promise<void> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(archive), hash, { signal });
  if (statSync(archive).size === zip.size && hash.digest("hex") === zip.sha256) return;
  await rm(archive);
  throw new Error(unproven);
}

async function* received(body: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  try {
    yield* body;
  } catch {
    throw new Error(unreachable);
  }
}

/** Unpacks beside the place of finished updates and moves there only what proved whole. */
export async function unpack(
  store: Store,
  archive: string,
  build: string,
  tools: { ditto: string; xattr: string },
  signal: AbortSignal,
): Promise<void> {
  const beside = join(store.folder, `unpacking-${build}`);
  await rm(beside, { recursive: true, force: true });
  try {
    await runTool(tools.ditto, ["-x", "-k", archive, beside], signal);
    const bundle = applicationIn(beside, store.app, build);
    if (!bundle) throw new Error(unproven);
    await runTool(tools.xattr, ["-dr", "com.apple.quarantine", bundle], signal).catch(() => {});
    signal.throwIfAborted();
    const staged = join(store.folder, `staged-${build}`);
    await rm(staged, { recursive: true, force: true });
    await rename(beside, staged);
  } catch (error) {
    await rm(beside, { recursive: true, force: true });
    throw error;
  }
  await rm(archive);
}

/** Removes every other build's archive and unpacked update. */
export async function keepOnly({ folder }: Store, build: string): Promise<void> {
  for (const entry of await readdir(folder)) {
    const [, staged, other] = entry.match(/^(staged-|unpacking-)?(\d{6}\.\d{4})/) ?? [];
    if (!other || other === build) continue;
    if (staged === "staged-") forgetStaged(folder, other);
    else await rm(join(folder, entry), { recursive: true, force: true });
  }
}

const runTool = (program: string, args: string[], signal: AbortSignal): Promise<void> =>
  new Promise((done, fail) => {
    execFile(program, args, { signal, timeout: toolTime }, (error, _, said) => {
      if (error) fail(new Error(/No space left/.test(said) ? noSpace : said.trim() || "没能解开下载的更新"));
      else done();
    });
  });
