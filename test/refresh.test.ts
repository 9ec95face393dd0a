import { spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { rolldown } from "rolldown";
import { beforeAll, expect, test } from "vitest";
import { LocalGateway } from "../src/main/place/local-gateway.ts";
import { bundle, folder, hurry, mac, readyAt } from "./hosts.ts";
import { until } from "./until.ts";

const script = join(folder, "place.mjs");

beforeAll(async () => {
  const made = await rolldown({
    input: join(import.meta.dirname, "fixtures/local-gateway.ts"),
    platform: "node",
  });
  await made.write({ file: script, codeSplitting: false });
});

const [older, newer, broken] = [bundle("1"), bundle("2"), bundle("3")];
rmSync(join(broken, "node/bin/node"));
writeFileSync(join(broken, "node/bin/node"), "#!/bin/sh\nexit 1\n", { mode: 0o755 });

/** A Mac whose application can be killed. */
function mortal() {
  const { layout, tools } = mac();
  return {
    layout,
    /** Starts the application; true when it was killed. */
    start(root: string, how: { step?: number; offline?: boolean } = {}): Promise<boolean> {
      const setting = { layout, bundles: [root], source: "", platform: "darwin", tools, uid: 7, ...how };
      const run = spawn(process.execPath, [script, JSON.stringify(setting)], { stdio: "inherit" });
      return new Promise((done) => run.once("exit", (_, signal) => done(signal === "SIGKILL")));
    },
    answer: async () => (await fetch(readyAt(layout))).text(),
  };
}

test.concurrent("a gateway is installed and refreshed, and a new one that doesn't run gives way to the one before", async () => {
  const { start, answer, layout } = mortal();
  await start(older);
  expect(await answer()).toBe("1/1");
  const token = readFileSync(layout.token, "utf8");
  expect(token).toMatch(/^[\da-f]{64}$/);
  await start(newer);
  expect(await answer()).toBe("2/2");
  expect(readFileSync(layout.token, "utf8")).toBe(token);
  await start(broken);
  await until(async () => expect(await answer()).toBe("2/2"));
});

test.concurrent("a disk without room for the gateway is told, and gets back what was taken of it", async () => {
  const { layout, tools } = mac();
  const cp = join(folder, "full-cp");
  const script = '#!/bin/sh\nmkdir -p "$3" && echo "cp: $3: No space left on device" >&2\nexit 1\n';
  writeFileSync(cp, script, { mode: 0o755 });
  const host = new LocalGateway({
    ...{ layout, tools: { ...tools, cp }, clock: hurry(), bundles: [older], source: "" },
    ...{ platform: "darwin", uid: 7, proxyFor: async () => "DIRECT" },
  });
  await expect(host.install(expect.fail, () => {})).rejects.toThrow("磁盘满了，腾出一些空间再试一次");
  expect(existsSync(join(layout.folder, "making"))).toBe(false);
});

test.concurrent("without a bundle the program comes from its folder and its packages from the registry", async () => {
  const { layout, tools } = mac();
  const runtimes = join(layout.home, ".nvm/versions/node");
  const source = join(folder, "source");
  const files = {
    [join(runtimes, "v24.1.0/bin/node")]: "#!/bin/sh\nexit 1",
    [join(runtimes, "v24.0.9/bin/node")]: `#!/bin/sh
[ "$1" = -v ] && echo v24.0.9 || exec '${process.execPath}' "$@"`,
    [join(runtimes, "v24.0.9/bin/npm")]: `#!/bin/sh
echo "$*" >> "calls" && mkdir -p node_modules/.bin && touch node_modules/.bin/vezuzido`,
    [join(source, "boot.mjs")]: readFileSync(join(older, "app/boot.mjs"), "utf8"),
    [join(source, "node_modules/left/x")]: "",
  };
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, content, { mode: 0o755 });
  }
  let proxy = "PROXY proxy.example:1";
  const host = new LocalGateway({
    ...{ layout, tools, source, clock: hurry(), bundles: [], platform: "darwin", uid: 7 },
    proxyFor: async () => proxy,
  });
  const credential = async () => ({ credential: "c", relay: "https://cloud.example/relay" });
  await host.install(credential, () => {});
  expect(await host.running()).toBe(true);
  expect(readFileSync(join(layout.app, "calls"), "utf8").split("\n")).toEqual([
    "config get registry",
    "install --no-audit --no-fund --save-exact vezuzido@2026.11.10 ws@8.23.0",
    "install-scripts approve vezuzido esbuild protobufjs",
    "rebuild",
    "",
  ]);
  expect(existsSync(join(layout.app, "node_modules/left"))).toBe(false);
  expect(readFileSync(layout.runner, "utf8")).toContain("export HTTPS_PROXY='http://proxy.example:1'");
  proxy = "DIRECT"; // in another network
  await host.restart();
  expect(readFileSync(layout.runner, "utf8")).not.toContain("proxy.example");
});

test.concurrent("the next start works after a kill before any step of a refresh, without the cloud too", async () => {
  let next = 0;
  let last = Number.POSITIVE_INFINITY;
  /** Refreshes one Mac's gateway over and over, to and fro, and each time kills the application a step later. */
  async function work(): Promise<void> {
    const { start, answer } = mortal();
    await start(older);
    for (let [version, step] = [2, next++]; step < last; [version, step] = [3 - version, next++]) {
      const bundle = version === 2 ? newer : older;
      const killed = await start(bundle, { step });
      if (!killed) last = Math.min(last, step);
      await start(bundle, { offline: true });
      const whole = async () => expect(["1/1", "2/2"], `killed at ${step}`).toContain(await answer());
      await until(whole);
      await start(bundle);
      expect(await answer(), `killed at ${step}`).toBe(`${version}/${version}`);
    }
  }
  await Promise.all(Array.from({ length: 8 }, work));
  expect(last).toBeGreaterThan(20);
});
