/*
 * Finds the gateway's files or puts them in place. A whole bundle is recognised by three files
 * that must all be there, and a folder is copied by way of cp. Without a bundle, the program is
 * copied from its source folder and npm fetches its packages, run from the folder of a runtime
 * that has proved its version. What an earlier run installed is kept and may save the download.
 */
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { run } from "./agent.ts";
import type { HostLayout } from "./layout.ts";
import { gatewayVersion } from "./texts.ts";

/**
 * Installed at exactly this version, next to the engine.
 */
const socketPackage = "8.23.0";
const runtimeMajor = 24;

/** The gateway as it comes with the application. */
interface Bundle {
  /**
   * A folder that held the stamp, the runtime and the boot file when it was looked at.
   */
  root: string;
  stamp: string;
}

/** The first of these folders that holds a whole gateway. */
export function findBundle(folders: (string | undefined)[]): Bundle | null {
  // The order of the folders decides. An undefined or empty entry is passed over, and so is a
  // folder that lacks even one of the three files.
  const root = folders.find(
    (folder) =>
      folder && ["stamp", "node/bin/node", "app/boot.mjs"].every((file) => existsSync(join(folder, file))),
  );
  return root ? { root, stamp: readFileSync(join(root, "stamp"), "utf8").trim() } : null;
}

/** Copies a folder whole, as a clone where the disk can. */
export async function copyFolder(cp: string, from: string, to: string): Promise<void> {
  // If the target were still there, cp would put the folder inside it instead of in its place.
  rmSync(to, { recursive: true, force: true });
  try {
    await run(cp, ["-Rc", from, to]);
  } catch {
    // A clone that failed midway may have left a part behind, which would lead the second cp
    // astray in the same way.
    rmSync(to, { recursive: true, force: true });
    await run(cp, ["-R", from, to]);
  }
}

/**
 * Asks the program itself: "v24.3.1" gives 24. One that doesn't run or answers otherwise gives 0,
 * which matches no wanted version.
 */
async function majorOf(runtime: string): Promise<number> {
  const version = await run(runtime, ["-v"]).catch(() => "");
  return Number(/^v(\d+)/.exec(version)?.[1] ?? 0);
}

async function findRuntime({ home, runtime }: HostLayout): Promise<string> {
  // Without nvm there is no such folder, and reading it would throw.
  const versions = join(home, ".nvm/versions/node");
  const kept = existsSync(versions) ? readdirSync(versions) : [];
  const candidates = [
    ...kept
      .filter((name) => name.startsWith(`v${runtimeMajor}.`))
      .sort()
      .reverse()
      .map((name) => join(versions, name, "bin/node")),
    ...[runtime, "/opt/homebrew/bin/node", "/usr/local/bin/node"],
  ];
  // The first that fits wins, so runtimes kept by nvm go before the host's own and the two usual
  // places. A path is run only if it exists.
  for (const candidate of candidates)
    if (existsSync(candidate) && (await majorOf(candidate)) === runtimeMajor) return candidate;
  throw new Error(`这台 Mac 上没有 Node ${runtimeMajor}，先装一下（比如 brew install node@${runtimeMajor}）`);
}

/**
 * Null stands for a package that is absent or whose description can't be read; either way the
 * caller installs it.
 */
function installedVersion(app: string, name: string): string | null {
  try {
    return JSON.parse(readFileSync(join(app, "node_modules", name, "package.json"), "utf8")).version;
  } catch {
    return null;
  }
}

/**
 * Without a bundle, as during development: the program from its folder, its packages from the registry. Answers
 * the runtime.
 */
export async function assemble(host: HostLayout, { source, proxyFor, progress }: Assembly): Promise<string> {
  progress("找 Node");
  const runtime = await findRuntime(host);
  progress("拷贝程序");
  if (!existsSync(join(source, "boot.mjs"))) throw new Error("找不到本机网关的程序文件");
  const { app } = host;
  const left = new Set(["node_modules", "Dockerfile"]);
  // Names are compared at every depth. Copying deletes nothing in the target, so packages from an
  // earlier run stay there for the check below.
  cpSync(source, app, { recursive: true, filter: (path) => !left.has(basename(path)) });
  // npm searches the parent folders when it finds no package.json, so the folder needs one of its
  // own.
  const description = join(app, "package.json");
  if (!existsSync(description))
    writeFileSync(description, JSON.stringify({ name: "halvex-host", private: true }));
  if (installedVersion(app, "vezuzido") === gatewayVersion && installedVersion(app, "ws")) return runtime;

  progress("下载 Bot 引擎（第一次要一两分钟）");
  // The runtime's folder comes first, so that npm and the scripts it starts find this Node and no
  // other.
  const env: NodeJS.ProcessEnv = {
    ...process.env,
    PATH: [dirname(runtime), "/usr/bin", "/bin"].join(":"),
  };
  const npm = (...args: string[]) =>
    run(join(dirname(runtime), "npm"), args, { cwd: app, env, maxBuffer: 32 * 1024 * 1024 });
  // Which proxy is right depends on the registry's address, so npm is asked for that first.
  const proxy = await proxyFor((await npm("config", "get", "registry")).trim());
  // Changes the object that the npm helper hands on, so the commands from here on use the proxy.
  if (proxy) Object.assign(env, { https_proxy: proxy, http_proxy: proxy });
  const wanted = [`vezuzido@${gatewayVersion}`, `ws@${socketPackage}`];
  await npm("install", "--no-audit", "--no-fund", "--save-exact", ...wanted);
  // Has to come before the rebuild, which runs the packages' install scripts. If the command
  // fails, the assembly still goes on.
  await npm("install-scripts", "approve", "vezuzido", "esbuild", "protobufjs").catch(() => {});
  await npm("rebuild");
  return runtime;
}

interface Assembly {
  /** The folder of the gateway's program. */
  source: string;
  /**
   * Null means that the address is reached without a proxy.
   */
  proxyFor(url: string): Promise<string | null>;
  progress(step: string): void;
}
