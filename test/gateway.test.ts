import { spawn } from "node:child_process";
import { randomInt } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { createDevice, tryOnce } from "../dev/server/probe.ts";
import { switchesAt } from "../dev/server/switchboard.ts";
import { until } from "./until.ts";

const program = fileURLToPath(new URL("../.build/dev/server.js", import.meta.url));

function run(state: string) {
  const server = spawn(process.execPath, [program, "--with-parent", "--state", state], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const exited = new Promise<number | null>((done) => server.once("close", done));
  const told = new Promise<{ url: string; setupCode: string; switchboard: string }>((done) =>
    createInterface({ input: server.stdout }).once("line", (line) => done(JSON.parse(line))),
  );
  return {
    told,
    exited,
    end() {
      server.stdin.end();
      return exited;
    },
  };
}

test("the practice gateway keeps its port and knows its devices after the next start", async () => {
  const state = mkdtempSync(join(tmpdir(), "halvex-gateway-"));
  // Whatever else runs on this computer takes the first port.
  writeFileSync(join(state, "gateway.json"), JSON.stringify({ port: 18971 + randomInt(98) }));
  const device = createDevice();
  const first = run(state);
  const { url, switchboard } = await first.told;
  const code = await switchesAt(switchboard).code({ kind: "plain" });
  const { bootstrapToken } = JSON.parse(Buffer.from(code, "base64url").toString());
  expect(await tryOnce(url, device, { bootstrapToken })).toBeNull();
  expect(await first.end()).toBe(0);

  const second = run(state);
  expect((await second.told).url).toBe(url);
  expect(await tryOnce(url, device)).toBeNull();

  // One that is started beside it hands on its address, and goes on in its place.
  const beside = run(state);
  expect(await beside.told).toMatchObject({ url, shared: true });
  await second.end();
  await until(async () => expect(await tryOnce(url, device)).toBeNull());
  await beside.end();

  const stranger = createServer().listen(Number(new URL(url).port), "127.0.0.1");
  const third = run(state);
  expect((await third.told).url).not.toBe(url);
  await third.end();
  stranger.close();
  rmSync(state, { recursive: true });
});
