/*
 * Runs the script that the background agent gets in a real bash, with small shell scripts in the
 * place of the programs it calls. One helper lets the runtime print its argument, folder and
 * environment, which two tests then compare. The last test lets the script's watching loop find
 * the application gone. Each test has a temporary home folder, made before it and removed after
 * it.
 */
import { execFileSync, spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { macPrograms } from "../programs.ts";
import { hostLayout } from "./layout.ts";
import { runnerScript } from "./texts.ts";

let home: string;
beforeEach(() => {
  // The space, the apostrophe and the $HOME in the name are there on purpose: a path that the
  // script quotes badly breaks or expands, and the tests fail.
  home = mkdtempSync(join(tmpdir(), "halvex it's $HOME "));
});
afterEach(() => rmSync(home, { recursive: true }));

/** What the gateway hears when the system starts it. */
function started(demoBuild: boolean, proxy: string | null): Record<string, string> {
  const brand = demoBuild ? "Halvex Bot Demo" : "Halvex Bot";
  const host = hostLayout({ brand, demoBuild, portShift: demoBuild ? 100 : 0 }, home);
  mkdirSync(dirname(host.runtime), { recursive: true });
  // The script ends by replacing itself with the runtime, so this prints what the gateway would
  // get: its first argument, its folder and its environment. It must be executable for that.
  writeFileSync(host.runtime, '#!/bin/sh\necho "RUN=$1"; echo "IN=$(pwd)"; /usr/bin/env\n', { mode: 0o755 });
  const road = { runtime: host.runtime, origin: "https://cloud.example", proxy, shift: host.portShift };
  const { host: tools } = macPrograms({ packaged: true, resources: "" });
  // The environment starts empty, so what is heard comes from the script or from bash itself. The
  // script's background loop writes to /dev/null; if it held on to this output, the call would
  // wait for it too.
  const out = execFileSync("/bin/bash", ["--norc", "-c", runnerScript(host, road, tools)], {
    env: {},
  }).toString();
  // Cuts at the first equals sign only: "A=b=c" becomes A with the value "b=c".
  return Object.fromEntries(
    out.split("\n").map((line) => [line.replace(/=.*/, ""), line.replace(/^\w+=/, "")]),
  );
}

test("the gateway is started with all that it needs to reach the cloud service", () => {
  // These three are checked apart: RUN and IN are no variables of the script, and the end of PATH
  // is of no interest here.
  const { RUN, IN, PATH, ...heard } = started(false, "http://proxy.example:1");
  const folder = join(home, "Library/Application Support/Halvex Bot/host");
  expect([RUN, IN]).toEqual([join(folder, "app/boot.mjs"), folder]);
  // The application's own bin folder must stay first, for the last test relies on it to replace a
  // system program.
  expect(PATH?.split(":").slice(0, 4)).toEqual([
    join(folder, "app/bin"),
    join(folder, "app/node_modules/.bin"),
    join(folder, "node/bin"),
    "/usr/bin",
  ]);
  // Names that aren't listed may be there as well, such as the time zone, which differs between
  // computers.
  expect(heard).toMatchObject({
    HALVEX_HOST: "mac",
    VEZUZIDO_STATE_DIR: join(folder, "state"),
    HALVEX_TOKEN_FILE: join(folder, "gateway.token"),
    HALVEX_CREDENTIAL_FILE: join(folder, "relay.credential"),
    MODEL_RELAY: "1",
    LC_CTYPE: "UTF-8",
    HALVEX_MODEL_BASE: "https://cloud.example/relay/models/openai/v1",
    HALVEX_RELAY_ORIGIN: "https://cloud.example",
    HALVEX_CONNECTOR_RELAY: "https://cloud.example/relay/connectors",
    HALVEX_PUSH_RELAY: "https://cloud.example/relay/connectors/push",
    PUBLIC_URL: "https://cloud.example",
    VEZUZIDO_VERSION: "2026.11.10",
    HTTPS_PROXY: "http://proxy.example:1",
    HTTP_PROXY: "http://proxy.example:1",
    NO_PROXY: "localhost,127.0.0.1,::1",
    NODE_USE_ENV_PROXY: "1",
  });
  // A shift of 0 means the usual ports, and then the variable is left out altogether.
  expect(heard).not.toHaveProperty("HALVEX_PORT_SHIFT");
});

test("the demo's gateway keeps to ports of its own and to models", () => {
  const heard = started(true, null);
  expect(heard).toMatchObject({ HALVEX_PORT_SHIFT: "100", HALVEX_MODEL_BASE: expect.any(String) });
  // The first two are left out because it is a demo, the last because the proxy is null.
  for (const name of ["HALVEX_RELAY_ORIGIN", "PUBLIC_URL", "HTTPS_PROXY"])
    expect(heard).not.toHaveProperty(name);
});

test("the gateway of an application that was thrown away ends by itself, and no login starts it again", async () => {
  const host = hostLayout({ brand: "Halvex Bot", demoBuild: false, portShift: 0 }, home);
  const ended = join(home, "ended");
  // The runtime runs until the file "ended" exists, and only the false launchctl writes that, with
  // its arguments. The false sleep is found first on the PATH, so the loop's minutes shrink to
  // 0.02 seconds; the scripts here call /bin/sleep by its full path to get the real one.
  const files = {
    [host.plist]: "",
    [host.application]: home, // it is there
    [host.runtime]: `#!/bin/sh\nuntil [ -e '${ended.replaceAll("'", "'\\''")}' ]; do /bin/sleep 0.02; done\n`,
    [join(host.app, "bin/sleep")]: "#!/bin/sh\n/bin/sleep 0.02\n",
    [join(home, "launchctl")]: `#!/bin/sh\necho "$@" > "${ended.replace("$", "\\$")}"\n`,
  };
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, content, { mode: 0o755 });
  }
  const { host: tools } = macPrograms({ packaged: true, resources: "" });
  const road = { runtime: host.runtime, origin: "https://cloud.example", proxy: null, shift: 0 };
  const script = runnerScript(host, road, { ...tools, launchctl: join(home, "launchctl") });
  const run = spawn("/bin/bash", ["--norc", "-c", script], { stdio: "ignore" });
  // Listens before the waiting begins, so that an early exit isn't missed.
  const over = new Promise((done) => run.once("exit", done));
  // Time for several rounds of the loop, in which an application that exists must leave the plist
  // alone.
  await wait(300);
  expect(existsSync(host.plist)).toBe(true);
  // Nothing exists at this path, so from now on the application counts as gone.
  writeFileSync(host.application, join(home, "Halvex Bot.app"));
  await over;
  // The script removes the plist before it calls launchctl, so by the time the runtime ends it
  // must be gone.
  expect(existsSync(host.plist)).toBe(false);
  expect(readFileSync(ended, "utf8")).toMatch(/^bootout gui\/\d+\/example\.halvex\.bot\.host$/m);
});
