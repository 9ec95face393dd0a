// Builds what is stale into .build: the shell, its preload, the loopback gateway and the window pages.
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { give, root, say } from "./run.mjs";

const out = join(root, ".build");

const outside = (id) => !/^[./\\]|^[a-z]:/i.test(id);

const bundles = [
  {
    name: "shell",
    from: ["src/main", "src/shared", "src/gateway"],
    input: "src/main/index.ts",
    file: "shell/main.js",
    // Packages of many files cost the start more than their text does; the web's client is loaded later.
    external: ["electron", "undici"],
    begins: true,
  },
  {
    name: "workbook",
    from: ["src/main/convert", "src/shared"],
    input: "src/main/convert/reader.ts",
    file: "shell/workbook.js",
  },
  {
    name: "checks",
    from: ["src/main", "src/shared", "src/renderer/app/model"],
    input: "src/main/checks/checks.ts",
    file: "shell/checks.js",
  },
  {
    name: "preload",
    from: ["src/preload", "src/shared"],
    input: "src/preload/index.ts",
    file: "shell/preload.cjs",
    format: "cjs",
    external: ["electron"],
  },
  {
    name: "gateway",
    from: ["dev", "src/shared", "src/gateway", "src/renderer/app/model", "src/renderer/demo/world"],
    input: "dev/server/main.ts",
    file: "dev/server.js",
  },
];

/** Changes when any file below these folders does. */
const fingerprint = (folders) =>
  ["package-lock.json", "vite.config.ts", "scripts/build.mjs"]
    .concat(
      folders.flatMap((folder) =>
        readdirSync(join(root, folder), { recursive: true })
          .map((file) => join(folder, file))
          .filter((file) => !/\.test\.tsx?$/.test(file))
          .sort(),
      ),
    )
    .map((file) => {
      const { mtimeMs, size } = statSync(join(root, file));
      return `${file} ${mtimeMs} ${size}`;
    })
    .join("\n");

async function whenStale(name, folders, build) {
  const stamp = join(out, `${name}.stamp`);
  const now = fingerprint(folders);
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === now) return;
  await build();
  mkdirSync(out, { recursive: true });
  writeFileSync(stamp, now);
}

/** One that `begins` has what it imports later in a second file; whatever both need stands in a third. */
export async function bundle({
  input,
  file,
  format = "esm",
  external = outside,
  begins = false,
  sourcemap = true,
}) {
  const { rolldown } = await import("rolldown");
  const made = await rolldown({
    input: join(root, input),
    platform: "node",
    external,
    logLevel: "warn",
  });
  const whole = join(out, file);
  const own = join(root, input);
  await made.write({
    format,
    sourcemap,
    ...(begins
      ? {
          dir: dirname(whole),
          entryFileNames: basename(whole),
          chunkFileNames: "[name].js",
          codeSplitting: { groups: [{ name: "begin", tags: ["$initial"], test: (id) => id !== own }] },
        }
      : { file: whole, codeSplitting: false }),
  });
  await made.close();
}

export async function build() {
  const started = Date.now();
  await Promise.all([
    ...bundles.map((one) => whenStale(one.name, one.from, () => bundle(one))),
    whenStale("pages", ["src/renderer", "src/shared"], async () => {
      const vite = await import("vite");
      const before = process.env.NODE_ENV;
      process.env.NODE_ENV = "production"; // else a run of the tests would build what warns of everything
      await vite.build({ configFile: join(root, "vite.config.ts"), logLevel: "warn" });
      // Whatever is started later would take itself for a finished page, too.
      if (before === undefined) delete process.env.NODE_ENV;
      else process.env.NODE_ENV = before;
    }),
  ]).catch(({ message }) =>
    give(/ENOSPC|os error 28/.test(message) ? "The disk is full: nothing could be built." : message),
  );
  return Date.now() - started;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const { ensurePackages } = await import("./packages.mjs");
  await ensurePackages();
  say(`Built in ${await build()} ms.`);
}
