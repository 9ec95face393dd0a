/*
 * Checks that the gateway's token stays out of requests to a foreign program on its control port.
 * A real HTTP server plays that program and records the headers it gets, while scripts take the
 * place of system tools. Both tests share the server, its record and the temporary home.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { standIns } from "../../../dev/tools/tools.ts";
import { systemClock } from "../clock.ts";
import { macPrograms, type Programs } from "../programs.ts";
import { hostLayout } from "./layout.ts";
import { LocalGateway } from "./local-gateway.ts";
import { freeShift } from "./ports.ts";

const home = mkdtempSync(join(tmpdir(), "halvex-shared-mac-"));
/**
 * Test runs side by side mostly get different ports: process 1234 gives 2000 + 34 * 20 = 2680, so
 * control is at 21470.
 */
const portShift = 2000 + (process.pid % 50) * 20;
const layout = hostLayout({ brand: "Halvex Bot", demoBuild: true, portShift }, home);
const heard: unknown[] = [];
const stranger = createServer(({ headers }, answer) => {
  heard.push(headers);
  // Closing makes the next request connect anew and pass the guard again.
  answer.setHeader("connection", "close").end("{}");
});
beforeAll(async () => {
  await new Promise<void>((done) => {
    stranger.listen(Number(new URL(layout.control).port), "127.0.0.1", done);
  });
  mkdirSync(dirname(layout.token), { recursive: true });
  // Without a token, running() would be false before anything was dialled.
  writeFileSync(layout.token, "token");
});
afterAll(() => {
  stranger.close();
  rmSync(home, { recursive: true });
});

function gateway(tools: Partial<Programs["host"]>) {
  const { host: programs } = macPrograms({ packaged: true, resources: "" });
  return new LocalGateway({
    ...{ layout, clock: systemClock, bundles: [], source: "", platform: "darwin" },
    tools: { ...programs, ...tools },
    proxyFor: async () => "DIRECT",
  });
}

test("another person's program in the gateway's place gets no token, and the gateway another place", async () => {
  const host = gateway({ launchctl: standIns(join(home, "tools")).path("launchctl") });
  expect(await host.running()).toBe(false);
  // running() turns every failure into false; only the empty record shows that nothing was sent.
  expect(heard).toEqual([]);
  expect(await freeShift(portShift, 501)).toBe(portShift + 20);
});

test("a program that takes the place which the gateway gives up before its process ends gets no token", async () => {
  const own = join(home, "own");
  const [launchctl, lsof] = [join(home, "launchctl"), join(home, "lsof")];
  // Both scripts name the process that started them, so the listener looks like the agent's own.
  writeFileSync(launchctl, "#!/bin/sh\necho pid = $PPID\n", { mode: 0o755 });
  writeFileSync(lsof, `#!/bin/sh\n[ -e '${own}' ] && echo $PPID\n`, { mode: 0o755 });
  writeFileSync(own, "");
  const host = gateway({ launchctl, lsof });
  expect(await host.running()).toBe(true);
  heard.length = 0;
  // Now lsof finds no listener while launchctl still reports a process.
  rmSync(own);
  expect(await host.running()).toBe(false);
  expect(heard).toEqual([]);
});
