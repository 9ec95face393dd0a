// Starts the application from a fresh clone: npm start [-- [--join] [--fresh] [link]]
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { ensureBrowser, missingBrowser } from "./browser.mjs";
import { build } from "./build.mjs";
import { ensurePackages } from "./packages.mjs";
import { startGateway } from "./practice.mjs";
import { apart, give, root, say, tool } from "./run.mjs";
import { registerScheme } from "./scheme.mjs";

const shell = join(root, ".build/shell/main.js");
/** The addresses at which the practice gateway may answer. */
const practice = /^ws:\/\/127\.0\.0\.1:(189[7-9]|190[0-6])\d$/;

const args = process.argv.slice(2);
const fresh = take((arg) => arg === "--fresh") !== undefined;
const link = take((arg) => arg === "--join") ? await askForLink() : take((arg) => /^halvexbot:/i.test(arg));

await ensurePackages();
await build();
const program = await windowProgram();

const joined = await joinedGateway();
if (joined === "running")
  say(`Halvex Bot runs already and comes forward.${fresh ? " To begin anew, quit it first." : ""}`);
const gateway = joined ? null : await startGateway(...(fresh ? ["--fresh"] : []));
if (gateway) say(`A practice gateway answers at ${gateway.url}; it runs as long as the application does.`);
if (fresh && gateway?.shared)
  say("It ran already, and keeps its chats: to begin anew, end `npm run phone` first.");
else if (fresh && gateway)
  say("Its chats begin anew; what you had begun to write still stands in its fields.");
else if (fresh && joined !== "running")
  say("You have joined a gateway of your own: only the practice gateway's chats can begin anew.");

// Everybody on this computer may read the arguments of a program, but not its environment.
const child = spawn(program.path, [shell, ...args], {
  stdio: "inherit",
  ...apart,
  env: {
    ...process.env,
    ...program.env,
    ...(gateway && { HALVEX_JOIN: gateway.setupCode }),
    ...(link && { HALVEX_LINK: link }),
  },
});
// One Ctrl+C comes twice, for npm passes it on as well; a second signal would end the application in the midst of
// storing. Whoever presses again later means it.
let ending = 0;
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"])
  process.on(signal, () => {
    if (!ending) child.kill(signal);
    else if (Date.now() - ending > 1000) child.kill("SIGKILL");
    ending ||= Date.now();
  });
child.on("close", (code) => {
  gateway?.stop();
  process.exitCode = code ?? 1;
});

/** Takes the first argument of this kind away from those that the application gets. */
function take(fits) {
  const at = args.findIndex(fits);
  return at < 0 ? undefined : args.splice(at, 1)[0];
}

async function askForLink() {
  const lines = createInterface({ input: process.stdin, output: process.stdout });
  const answer = await new Promise((done) => {
    lines.question("Paste the setup link, then press Enter: ", done);
    lines.once("close", () => done(""));
  });
  lines.close();
  const text = answer.trim();
  if (!text) give("Without a link there is nothing to join.");
  return /^halvexbot:/i.test(text) ? text : `halvexbot://setup?code=${encodeURIComponent(text)}`;
}

/** Electron on a Mac, which its package fetches at first use; elsewhere, or where that fails, a browser's windows. */
async function windowProgram() {
  if (process.platform === "darwin" && process.env.HALVEX_TOOLKIT !== "chromium") {
    const folder = join(root, "node_modules/electron");
    const whole = () => existsSync(join(folder, "path.txt")); // written last
    if (!whole()) {
      say("Fetching Electron, which shows the windows …");
      await tool("electron/install.js", []);
    }
    if (whole()) {
      const app = join(folder, "dist/Electron.app");
      registerScheme(app);
      // Editors that are made with Electron leave the second one behind in their terminals: it would run without windows.
      const env = { HALVEX_TOOLKIT: "electron", ELECTRON_RUN_AS_NODE: undefined };
      return { path: join(app, "Contents/MacOS/Electron"), env };
    }
    say("Electron could not be fetched: see above. Until it can, Chrome or Chromium shows the windows.");
  }
  const browser = await ensureBrowser();
  if (!browser) give(missingBrowser);
  const headless = process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;
  if (headless)
    say("There is no display here: the windows stay invisible. `npm run demo` serves them to a browser.");
  return {
    path: process.execPath,
    env: { HALVEX_TOOLKIT: "chromium", HALVEX_BROWSER: browser, ...(headless && { HALVEX_HEADLESS: "1" }) },
  };
}

/** The gateway of their own that the person has joined; "running" when the application runs already. */
function joinedGateway() {
  return new Promise((done) => {
    const asked = spawn(program.path, [shell, "--gateway"], {
      stdio: ["ignore", "pipe", "ignore"],
      env: { ...process.env, ...program.env },
    });
    let answer = "";
    asked.stdout.on("data", (data) => {
      answer += data;
    });
    asked.on("error", () => done(null));
    asked.on("close", () => {
      const [, found = null] = /^gateway (\S+)$/m.exec(answer) ?? [];
      done(practice.test(found) ? null : found);
    });
  });
}
