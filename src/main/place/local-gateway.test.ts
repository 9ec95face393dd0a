import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { standIns } from "../../../dev/tools/tools.ts";
import { systemClock } from "../clock.ts";
import { macPrograms } from "../programs.ts";
import { hostLayout } from "./layout.ts";
import { LocalGateway } from "./local-gateway.ts";
import { freeShift } from "./ports.ts";

const home = mkdtempSync(join(tmpdir(), "halvex-shared-mac-"));
const portShift = 2000 + (process.pid % 50) * 20;
const layout = hostLayout({ brand: "Halvex Bot", demoBuild: true, portShift }, home);
const heard: unknown[] = [];
const stranger = createServer(({ headers }, answer) => {
  heard.push(headers);
  answer.end("{}");
});
afterAll(() => {
  stranger.close();
  rmSync(home, { recursive: true });
});

test("another person's program in the gateway's place gets no token, and the gateway another place", async () => {
  await new Promise<void>((done) => {
    stranger.listen(Number(new URL(layout.control).port), "127.0.0.1", done);
  });
  mkdirSync(dirname(layout.token), { recursive: true });
  writeFileSync(layout.token, "token");
  const tools = standIns(join(home, "tools"));
  const { host: programs } = macPrograms({ packaged: true, resources: "" });
  const host = new LocalGateway({
    ...{ layout, clock: systemClock, bundles: [], source: "", platform: "darwin" },
    tools: { ...programs, launchctl: tools.path("launchctl") },
    proxyFor: async () => "DIRECT",
  });
  expect(await host.running()).toBe(false);
  expect(heard).toEqual([]);
  expect(await freeShift(portShift, 501)).toBe(portShift + 20);
});
