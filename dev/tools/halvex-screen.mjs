#!/usr/bin/env node
// The screen helper: halvex-screen [--probe <file>]. Its part may say
//   permissions, fresh  {accessibility, screenRecording}: of the running helper, and what a fresh one would find
//   refuse              {code, message}: greets like this and answers nothing
//   picture             the length of the picture that it takes of an element
//   silent, dies        a command that is never answered, or at which the helper ends
import { randomUUID } from "node:crypto";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { args, part } from "./play.mjs";

const granted = { accessibility: true, screenRecording: true };
/**
 * A part that sets only permissions makes a probe find the same; fresh is needed just where the
 * two should differ.
 */
const { permissions = granted, fresh = permissions, refuse, picture = 0, silent, dies } = part;

// A probe leaves its findings in the given file and ends before any socket or folder is touched.
if (args[0] === "--probe") {
  writeFileSync(args[1], JSON.stringify(fresh));
  process.exit();
}

const apps = [
  { bundleId: "com.alibaba.DingTalkMac", name: "钉钉" },
  { bundleId: "com.apple.Notes", name: "备忘录" },
  { bundleId: "com.apple.Safari", name: "Safari" },
  { bundleId: "com.apple.keychainaccess", name: "钥匙串访问", offLimits: true },
];
/** What stands in each window's one field. */
const fields = new Map();
/** The application that each snapshot shows. */
const snapshots = new Map();
/**
 * Null until a start and after a matching release. An expired lease stays here, which lets input
 * tell a lost lease from one that was never taken.
 */
let lease = null;

class Refusal extends Error {
  constructor(code, message) {
    super(message);
    this.code = code;
  }
}

/**
 * Finds the application a command means, or throws a Refusal. A snapshot id that is no longer
 * known is refused first, even if an application is named too. Then a name or bundle id wins, in
 * any case of letters ("safari" finds Safari), then the snapshot's application, then the first in
 * the list.
 */
function appOf({ app = "", snapshotId }) {
  if (snapshotId !== undefined && !snapshots.has(snapshotId))
    throw new Refusal("STALE_SNAPSHOT", "画面已经变了，重新 observe");
  const wanted = app.toLowerCase();
  const found = wanted
    ? apps.find(({ bundleId, name }) => [bundleId, name].some((one) => one.toLowerCase() === wanted))
    : (snapshots.get(snapshotId) ?? apps[0]);
  if (!found) throw new Refusal("APP_NOT_FOUND", `没有打开「${app}」`);
  if (found.offLimits) throw new Refusal("OFF_LIMITS", `「${found.name}」不能让 Bot 操作`);
  return found;
}

function look(params) {
  const app = appOf(params);
  const snapshotId = randomUUID();
  // Only the newest snapshot counts: after a second look, a command with the first one's id gets
  // STALE_SNAPSHOT.
  snapshots.clear();
  snapshots.set(snapshotId, app);
  const elements = [
    { ref: "e1", role: "textField", title: "消息", value: fields.get(app) ?? "" },
    { ref: "e2", role: "button", title: "发送" },
  ];
  return { app: app.bundleId, name: app.name, snapshotId, elements };
}

function act(params) {
  const app = appOf(params);
  // Only a string changes the field, and an empty one clears it; any other action is just reported
  // as done. The next look or ocr shows the new value.
  if (typeof params.value === "string") fields.set(app, params.value);
  return { app: app.bundleId, done: true };
}

const holding = () => lease !== null && lease.until > Date.now();

const commands = {
  permissions: () => permissions,
  settings: ({ pane }) => ({ opened: pane }),
  apps: () => ({ apps }),
  observe: look,
  find: look,
  ocr: (params) => ({ text: fields.get(appOf(params)) ?? "" }),
  act,
  // Each action is laid over the shared parameters and may override them. If the third is refused,
  // the first two have already taken effect, yet the answer is the refusal alone.
  batch: ({ actions = [], ...params }) => ({ steps: actions.map((action) => act({ ...params, ...action })) }),
  image: (params) => ({
    app: appOf(params).bundleId,
    mimeType: "image/png",
    data: "A".repeat(picture),
  }),
  snapshot: () => ({ mimeType: "image/png", data: "" }),
  history: (params) => ({ app: appOf(params).bundleId, lines: [] }),
  lease({ action, id, minutes, bot }) {
    // A start replaces whatever lease there is, so the former holder's input then fails with
    // LEASE_LOST. 5 minutes make 300,000 ms.
    if (action === "start") lease = { id, bot, until: Date.now() + 60_000 * minutes };
    // A release under another id changes nothing.
    if (action === "release" && lease?.id === id) lease = null;
    return { active: holding() };
  },
  input({ lease: id }) {
    if (!lease) throw new Refusal("LEASE_REQUIRED", "还没有接管屏幕");
    if (!holding() || lease.id !== id) throw new Refusal("LEASE_LOST", "用户已经收回了屏幕");
    return { done: true };
  },
};

function answer(command, params) {
  // Commands arrive with or without the prefix: "screen.observe" and "observe" run the same
  // function.
  const run = commands[command.replace("screen.", "")];
  if (!run) return { ok: false, code: "UNKNOWN", message: command };
  try {
    // What the command returns becomes the payload; what it throws becomes code and message, with
    // FAILED for errors that carry no code.
    return { ok: true, payload: run(params) };
  } catch ({ code = "FAILED", message }) {
    return { ok: false, code, message };
  }
}

const folder = join(process.env.HALVEX_DATA ?? ".", "computer-use");
const rpcSocketPath = join(folder, "rpc.sock");
mkdirSync(folder, { recursive: true });
// A socket file left by an earlier run would make listen fail.
rmSync(rpcSocketPath, { force: true });

/**
 * A helper that nobody connects to ends after a minute; the first connection cancels this.
 */
const lonely = setTimeout(() => process.exit(), 60_000);

// Each connection is greeted first, then answered line by line under the id of the request.
// service.json is written only once the socket listens, so whoever finds it can connect.
createServer((socket) => {
  clearTimeout(lonely);
  const tell = (line) => socket.write(`${JSON.stringify(line)}\n`);
  tell(refuse ? { id: "hello", ok: false, ...refuse } : { id: "hello", ok: true });
  if (refuse) return;
  socket.on("error", () => {});
  socket.on("close", () => process.exit()); // nobody needs it any more
  createInterface({ input: socket }).on("line", (line) => {
    const { id, command, params } = JSON.parse(line);
    if (command === dies) process.exit();
    // A silent command isn't run at all, so it leaves no effect either.
    if (command !== silent) tell({ id, ...answer(command, params) });
  });
}).listen(rpcSocketPath, () =>
  writeFileSync(join(folder, "service.json"), JSON.stringify({ rpcSocketPath, pid: process.pid })),
);
