import { spawnSync } from "node:child_process";
import { randomInt } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll } from "vitest";
import { hurried } from "../dev/server/hurried.ts";
import { standIns } from "../dev/tools/tools.ts";
import { addressesAt, type HostLayout, hostLayout } from "../src/main/place/layout.ts";
import { exported } from "../src/main/place/texts.ts";

// Macs on which Bots live, for the tests of one file.

export const folder = mkdtempSync(join(tmpdir(), "halvex-place-"));
const ends: (() => void)[] = [];
afterAll(() => {
  for (const end of ends) end();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Pauses pass fast, but each look at a gateway gets its time. One for each start: ten minutes after its begin it would
 * take each new code for an old one.
 */
export const hurry = () => hurried(5, 5000);

/** A gateway that says of which version its program and its runtime are. */
export function bundle(version: string, boot?: string): string {
  const root = join(folder, `bundle-${version}`);
  const files = {
    stamp: `${version}\n`,
    "node/bin/node": `#!/bin/sh\nRUNTIME=${version} exec '${process.execPath}' "$@"\n`,
    "app/node_modules/.bin/vezuzido": "",
    "app/boot.mjs":
      boot ??
      `import { createServer } from "node:http";
createServer((_, answer) => answer.end("${version}/" + process.env.RUNTIME))
  .listen(18790 + Number(process.env.HALVEX_PORT_SHIFT), "127.0.0.1");`,
  };
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), content, { mode: 0o755 });
  }
  return root;
}

/** Where it answers: not at the first port, where somebody else may listen. */
export function readyAt({ runner }: HostLayout): string {
  const shift = exported(readFileSync(runner, "utf8"), "HALVEX_PORT_SHIFT");
  return `${addressesAt(Number(shift)).control}/ready`;
}

/** Other files and runs have their Macs elsewhere: whoever listens at the first of these ports has them all. */
async function freePorts(): Promise<number> {
  const first = 3000 + 700 * randomInt(14); // below are those of local-gateway.test.ts
  const holder = createServer().listen(Number(new URL(addressesAt(first).control).port), "127.0.0.1");
  try {
    await once(holder, "listening");
  } catch {
    return freePorts();
  }
  ends.push(() => holder.close());
  return first + 20;
}
const ports = await freePorts();

let macs = 0;

/** A new Mac whose person lets the Bots live there. */
export function mac() {
  const number = macs++;
  const home = join(folder, `${number} it's <home> & "hearth"`);
  const layout = hostLayout({ brand: "Halvex Bot", demoBuild: true, portShift: ports + 20 * number }, home);
  const path = standIns(join(folder, `tools-${number}`)).path;
  const tools = {
    launchctl: path("launchctl"),
    lsof: "lsof",
    caffeinate: path("caffeinate"),
    pkill: path("pkill"),
    cp: "/bin/cp",
    xattr: "true",
  };
  ends.push(() => spawnSync(tools.launchctl, ["bootout", `gui/7/${layout.label}`]));
  return { layout, tools };
}
