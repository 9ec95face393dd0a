import { spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { rolldown } from "rolldown";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { bundleFiles } from "../dev/server/releases.ts";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import { identify } from "../src/main/update/bundle.ts";
import type { UpdateSetting } from "../src/main/update/updates.ts";
import type { End } from "./fixtures/update.ts";
import { until } from "./until.ts";

const app = "example.halvex.test";
const [before, after] = ["261201.0900", "261202.0900"];
/** What a name may hold, and a command line that took it for its own would run. */
const name = 'It\'s "$(exit)"; Halvex Bot.app';
const near = mkdtempSync(join(tmpdir(), "halvex-update-"));
const script = join(near, "update.mjs");
const memory = "/dev/shm";
const far =
  existsSync(memory) &&
  statSync(memory).dev !== statSync(near).dev &&
  mkdtempSync(join(memory, basename(tmpdir()))); // the run's own name, by which it is found

let server: GatewayServer;

beforeAll(async () => {
  server = await startServer();
  server.releases.publish({ app, name, build: after });
  const made = await rolldown({ input: join(import.meta.dirname, "fixtures/update.ts"), platform: "node" });
  await made.write({ file: script });
});
afterAll(async () => {
  await server.stop();
  for (const folder of [near, far]) if (folder) rmSync(folder, { recursive: true, force: true });
});

let macs = 0;

/** A new Mac with the application in one folder and its data in another. */
function mac(volume: string) {
  const owner = `owner ${++macs}`;
  const bundle = join(volume, "Applications", owner, name);
  for (const [file, content] of Object.entries(bundleFiles(app, before))) {
    mkdirSync(dirname(join(bundle, file)), { recursive: true });
    writeFileSync(join(bundle, file), content);
  }
  const data = join(near, `data of ${basename(volume)}`, owner);
  const tools = standIns(join(data, "tools"));
  return {
    tools,
    /** The build of a bundle that is whole. */
    installed() {
      const { build } = identify(bundle);
      const program = readFileSync(join(bundle, "Contents/MacOS/Halvex Bot"), "utf8");
      const { size } = statSync(join(bundle, "Contents/Resources/app.data"));
      return program.includes(build) && size === 100_000 ? build : null;
    },
    /** Runs the application until it ends; true when it was killed. */
    run(end: End = {}): Promise<boolean> {
      const setting: Omit<UpdateSetting, "clock" | "fetch" | "quit"> & End = {
        data,
        variant: { demoBuild: false, version: "1.0", bundleId: app, updateKey: server.releases.publicKey },
        packaged: true,
        origin: server.url,
        program: join(bundle, "Contents/MacOS/Halvex Bot"),
        platform: "darwin",
        tools: {
          ditto: tools.path("ditto"),
          xattr: tools.path("xattr"),
          codesign: tools.path("codesign"),
          open: tools.path("open"),
        },
        ...end,
      };
      const run = spawn(process.execPath, [script, JSON.stringify(setting)], { stdio: "inherit" });
      return new Promise((done) => run.once("exit", (_, signal) => done(signal === "SIGKILL")));
    },
    opened: () => tools.calls().filter(([tool, ...args]) => tool === "open" && args.at(-1) === bundle).length,
  };
}

type Killer = { step: number } | { tool: string; run: number };

describe.each([
  ["on the volume of its data", near],
  ["on another volume", far || ""],
])("an application %s", (_, volume) => {
  /** Kills the application in the midst of an update and starts it again; false when it ended before. */
  async function survives(killer: Killer): Promise<boolean> {
    const { run, installed, opened, tools } = mac(volume);
    if ("tool" in killer) tools.play(killer.tool, { kill: true, run: killer.run });
    const killed = await run("step" in killer ? { dieAt: killer.step } : {});
    await until(() => expect([before, after]).toContain(installed()));
    if (installed() === before) expect(await run()).toBe(false);
    expect(installed()).toBe(after);
    if (!killed) await until(() => expect(opened()).toBe(1));
    return killed;
  }

  test.skipIf(!volume)("goes on with an update that it quit in the midst of", async () => {
    for (const quitIn of ["checking", "downloading", "verifying", "ready"] as const) {
      const { run, installed, opened } = mac(volume);
      await run({ quitIn });
      // What is ready takes its place at any quit; only who asked for that has it opened again.
      expect(installed()).toBe(quitIn === "ready" ? after : before);
      if (quitIn !== "ready") {
        await run();
        await until(() => expect(opened()).toBe(1));
      }
      expect(installed()).toBe(after);
    }
  });

  test.skipIf(!volume)("starts and updates after a kill before any of its steps", async () => {
    const killed = await Promise.all(Array.from({ length: 32 }, (_, step) => survives({ step })));
    expect(killed.lastIndexOf(true)).toBeGreaterThan(12);
    expect(killed.at(-1)).toBe(false);
  });

  test.skipIf(!volume)("starts and updates after a kill amid the work of a tool", async () => {
    for (const killer of [
      { tool: "ditto", run: 1 },
      { tool: "xattr", run: 1 },
      ...(volume === far ? [{ tool: "ditto", run: 2 }] : []),
    ])
      expect(await survives(killer)).toBe(true);
  });
});
