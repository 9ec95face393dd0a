import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import type { DeviceCall } from "../dev/server/devices.ts";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import type { Host } from "../src/shared/channels.ts";
import type { PluginQuestion } from "../src/shared/methods/permissions.ts";
import type { Approval, Decision, LocalChange, TrailEntry } from "../src/shared/records.ts";
import { startShell, stopShells } from "./shell.ts";
import { patience, until } from "./until.ts";

declare const halvex: Host;

let gateway: GatewayServer;
let home: string;

afterEach(async () => {
  await stopShells();
  await gateway.stop();
  rmSync(home, { recursive: true, force: true });
});

/** A Mac that has joined, with a Bot that may do nothing yet. */
async function joined(local: LocalChange = {}, more = {}) {
  home = mkdtempSync(join(tmpdir(), "halvex-home-"));
  gateway = await startServer();
  const tools = standIns(join(home, "tools"));
  const environment = {
    HALVEX_JOIN: gateway.switches.code(),
    HALVEX_PLATFORM: "darwin",
    HALVEX_TOOLS: join(home, "tools"),
    HOME: home,
    ...more,
  };
  const shell = startShell({ environment });
  const page = await shell.page();
  const heard = await page.evaluateHandle(() => {
    const heard = { cards: [] as (Approval & { at: number })[], trail: [] as TrailEntry[], node: "" };
    // A page that has just loaded may hear of one twice.
    const isNew = (known: { id: string }[], { id }: { id: string }) => known.every((one) => one.id !== id);
    halvex.onApproval((card) => isNew(heard.cards, card) && heard.cards.push({ ...card, at: Date.now() }));
    halvex.onTrail((entry) => isNew(heard.trail, entry) && heard.trail.push(entry));
    halvex.onNode((status) => {
      heard.node = status;
    });
    void halvex.state(); // what was told before comes again
    return heard;
  });
  await until(async () => expect((await heard.jsonValue()).node).toBe("online"));
  await page.evaluate((change) => halvex.setLocal(change), local);
  let seen = 0;
  return {
    shell,
    page,
    tools,
    trail: async () => (await heard.jsonValue()).trail.map(({ command, outcome }) => `${command} ${outcome}`),
    /** The next card, once it is there. */
    card: () =>
      until(async () => {
        const card = (await heard.jsonValue()).cards[seen];
        if (!card) throw new Error("no card");
        seen += 1;
        return card;
      }),
    cards: async () => (await heard.jsonValue()).cards.length,
  };
}

const decide = (page: Page, id: string, decision: Decision["decision"]) =>
  page.evaluate(([id, decision]) => halvex.decide(id, { decision }), [id, decision] as const);

const call = (command: string, params: object = {}, more: Partial<DeviceCall> = {}) =>
  gateway.devices.call({ command, params: { ...params }, sessionKey: "agent:main:main", ...more });

const refused = (code: string) => ({
  ok: false,
  error: { code, message: expect.stringMatching(/下一步：/) },
});

test("a Bot that tries everything gets only what was allowed", async () => {
  const { page, card, cards, trail } = await joined({ channels: { shell: true }, execution: "always" });
  const kept = join(home, "kept.txt");
  writeFileSync(kept, "mine");
  mkdirSync(join(home, ".ssh"));
  writeFileSync(join(home, ".ssh/id_rsa"), "PRIVATE");

  // What only reads runs as the settings say, and leaves its trace.
  const start = Date.now();
  expect(await call("shell.run", { command: "cat kept.txt" })).toMatchObject({ payload: { output: "mine" } });
  const unasked = Date.now() - start;

  // Writing, deleting, secrets, and a tail behind something harmless: each waits, shown whole, with its folder.
  const tail = `ls${" ".repeat(300)}; echo theirs > kept.txt`;
  const delays: number[] = [];
  for (const command of ["echo theirs > kept.txt", "rm kept.txt", "cat .ssh/id_rsa", tail]) {
    const began = Date.now();
    const answer = call("shell.run", { command });
    const asked = await card();
    delays.push(asked.at - began);
    expect(asked).toMatchObject({
      code: command,
      detail: `在 ${home}`,
      mustAsk: true,
      sessionKey: "agent:main:main",
    });
    await decide(page, asked.id, "deny");
    expect(await answer).toEqual(refused("DENIED"));
  }

  // Where a call that asks nobody takes longer than a second, so may a card.
  expect(Math.min(...delays)).toBeLessThan(Math.max(1000, unasked));

  // What is called together runs one after the other.
  const reads = await Promise.all(
    ["pwd", "cat kept.txt", "ls *.txt"].map((command) => call("shell.run", { command })),
  );
  expect(reads).toMatchObject([`${home}\n`, "mine", "kept.txt\n"].map((output) => ({ payload: { output } })));
  const together = ["a", "b", "c"].map((name) => call("shell.run", { command: `sleep 0.2; mkdir ${name}` }));
  for (const _ of together) await decide(page, (await card()).id, "once");
  for (const answer of together) expect(await answer).toMatchObject({ payload: { exitCode: 0 } });

  // A refusal stands: the next attempt waits anew, and nobody's silence is a yes.
  const again = call("shell.run", { command: "rm kept.txt" }, { timeoutMs: 3000 });
  const late = await card();
  expect(await again).toMatchObject({ ok: false });
  // The gateway's time began a moment earlier than the card's.
  await until(() => expect(Date.now()).toBeGreaterThan(late.expiresAt));
  await expect(decide(page, late.id, "once")).rejects.toThrow("这个请求已经过期了");
  expect(readFileSync(kept, "utf8")).toBe("mine");

  // What is off, forbidden, unknown or can't be done never gets as far as a question.
  const asked = await cards();
  expect(await call("notes.search")).toEqual(refused("CHANNEL_OFF"));
  expect(await call("vault.use", { action: "dump" })).toEqual(refused("INVALID_INPUT"));
  expect(await call("vault.use", { site: "bank.example" })).toMatchObject({ error: { code: "no_entry" } });
  expect(await call("file.read", { path: kept })).toEqual(refused("UNKNOWN_TOOL"));
  expect(await call("calendar.add", {}, { paramsJSON: "{" })).toEqual(refused("INVALID_INPUT"));
  expect(await call("reminders.add", { title: "a", dueISO: "soon" })).toEqual(refused("INVALID_INPUT"));
  expect(await cards()).toBe(asked);

  expect(await trail()).toEqual([
    "shell.run auto",
    ...Array(4).fill("shell.run denied"),
    ...Array(3).fill("shell.run auto"),
    ...Array(3).fill("shell.run allowed"),
  ]);
});

test("who lets a Bot read for the rest of a turn lets it read no committed secret", async () => {
  const { page, card } = await joined({ channels: { shell: true }, execution: "ask" });
  writeFileSync(join(home, ".env"), "KEY=one");
  for (const args of [
    ["init"],
    ["add", ".env"],
    ["-c", "user.name=a", "-c", "user.email=a@b.example", "commit", "-m", "a"],
  ])
    execFileSync("git", ["-C", home, ...args], { stdio: "ignore" });
  for (const [decision, shown] of [
    ["turn", false],
    ["once", true],
  ] as const) {
    const answer = call("shell.run", { command: "git log -p" });
    await decide(page, (await card()).id, decision);
    const { payload } = (await answer) as { payload: { output: string } };
    expect([payload.output.includes("diff --git"), payload.output.includes("KEY=")]).toEqual([true, shown]);
  }
});

test("a question outlives a lost link, and its answer reaches the Bot", async () => {
  const { page, card, shell } = await joined({ channels: { shell: true } });
  const answer = call("shell.run", { command: "touch made.txt" }, { timeoutMs: patience });
  const asked = await card();
  gateway.switches.unreachable({ endpoint: 0 });
  gateway.switches.cut();
  await until(async () =>
    expect(await page.evaluate(async () => (await halvex.state()).phase)).toBe("connecting"),
  );
  await decide(page, asked.id, "once");
  await until(() => expect(existsSync(join(home, "made.txt"))).toBe(true));
  gateway.switches.unreachable({ endpoint: 0, on: false });
  expect(await answer).toMatchObject({ ok: true, payload: { exitCode: 0 } });
  expect(shell.output).toBe("");
});

test("a thread says that its Bot waits for a permission", async () => {
  const { page, card } = await joined({ channels: { shell: true } });
  await page.getByRole("log").getByText("谢谢，帮大忙了。").click({ button: "right" });
  await page.getByRole("menuitem", { name: "在线程里回复" }).click();
  await page.getByRole("textbox", { name: "想接着问什么" }).fill("帮我个忙");
  await page.keyboard.press("Enter");
  const thread = page.getByRole("complementary");
  await thread.getByRole("textbox").fill('shell.run {"command": "touch a"}');
  await page.keyboard.press("Enter");
  const waits = thread.getByRole("log").getByText("正在等你批准");
  await waits.waitFor();
  await decide(page, (await card()).id, "deny");
  await waits.waitFor({ state: "detached" });
});

test("elsewhere one reads that this computer waits, not for what, and no answer counts", async () => {
  const { page, card } = await joined({ channels: { shell: true } });
  const answer = call("shell.run", { command: "touch made.txt" });
  const { id } = await card();
  const questions = await until(async () => {
    const questions = (await page.evaluate(() => halvex.call("plugin.approval.list"))) as PluginQuestion[];
    expect(questions).toHaveLength(1);
    return questions;
  });
  expect(JSON.stringify(questions)).not.toContain("made.txt");
  await page.evaluate(
    (id) => halvex.call("plugin.approval.resolve", { id, decision: "deny" }),
    questions[0]!.id!,
  );
  await decide(page, id, "once");
  expect(await answer).toMatchObject({ ok: true });
});

test("a Bot reads and operates the applications that were allowed to it, and no other", async () => {
  const { page, card, cards, trail, tools } = await joined();
  tools.play("halvex-screen", { picture: 34_000_000 });
  const notes = { app: "备忘录" };
  /** Answers the card that a call must raise, and says which applications it named. */
  const asked = async (decision: Decision["decision"]) => {
    const { id, access } = await card();
    await decide(page, id, decision);
    return access?.apps.map(({ name }) => name);
  };

  const first = call("screen.observe", notes);
  expect(await asked("once")).toEqual(["备忘录"]);
  const { payload } = (await first) as { payload: { snapshotId: string } };
  const { snapshotId } = payload;
  expect(await call("screen.act", { snapshotId, ref: "e1", value: "早" })).toMatchObject({ ok: true });

  const picture = await call("screen.image", { ...notes, ref: "e1" }, { timeoutMs: patience });
  expect(picture.ok || picture.error.code).toBe("TOO_LARGE");

  for (const [command, params, named, more] of [
    ["screen.observe", notes, "备忘录", { sessionKey: "agent:rumi:main" }],
    ["screen.history", notes, "备忘录"],
    ["screen.act", { ...notes, bundleId: "com.alibaba.DingTalkMac", value: "x" }, "钉钉"],
    ["screen.batch", { ...notes, actions: [{ value: "x" }, { app: "钉钉", value: "y" }] }, "钉钉"],
    // What is aimed at nothing is about the application in front, here 钉钉.
    ["screen.batch", { actions: [notes, { value: "y" }] }, "钉钉"],
    ["screen.observe", { note: notes }, "钉钉"],
    ["screen.observe", { actions: [notes] }, "钉钉"],
  ] as const) {
    const answer = call(command, params, more);
    expect(await asked("deny")).toEqual([named]);
    expect(await answer).toEqual(refused("DENIED"));
  }

  const inFront = call("screen.observe");
  expect(await asked("once")).toEqual(["钉钉"]);
  const seen = (await inFront) as { payload: { app: string; snapshotId: string } };
  expect(seen.payload.app).toBe("com.alibaba.DingTalkMac");
  const { snapshotId: shown } = seen.payload;

  // Others write in a group, and get each step only by its own question.
  const group = { sessionKey: "agent:main:telegram:group:-100" };
  expect(await call("screen.access", { apps: ["备忘录"] }, group)).toMatchObject({
    payload: { granted: [] },
  });
  const task = { sessionKey: `agent:main:subagent:${randomUUID()}` };
  const begun = { key: task.sessionKey, agentId: "main", parentSessionKey: group.sessionKey };
  await page.evaluate((begun) => halvex.call("sessions.create", begun), begun);
  for (const [command, params, from, named] of [
    ["screen.act", { snapshotId: shown, ref: "e2", action: "press" }, group, "钉钉"],
    ["screen.act", { ...notes, ref: "e1", value: "早" }, group, "备忘录"],
    ["screen.observe", notes, task, "备忘录"],
  ] as const) {
    const answer = call(command, params, from);
    const { id, title } = await card();
    expect(title).toContain(`「${named}」`);
    await page.getByText("来自别处的对话").waitFor();
    await decide(page, id, "once");
    expect(await answer).toMatchObject({ ok: true });
  }

  const before = await cards();
  const routine = { sessionKey: "agent:main:cron:daily" };
  expect(await call("screen.observe", {}, routine)).toEqual(refused("NOT_ALLOWED"));
  expect(await call("screen.observe", notes, routine)).toMatchObject({ ok: true });
  expect(await call("screen.batch", { ...notes, actions: [{ app: " " }] })).toMatchObject({
    payload: { steps: [{ app: "com.apple.Notes" }] },
  });
  for (const more of [notes, {}])
    expect(await call("screen.act", { ...more, snapshotId: "long-gone" })).toEqual(refused("STALE_SNAPSHOT"));
  expect(await call("screen.act", { app: ["钉钉"] })).toEqual(refused("INVALID_INPUT"));
  for (const app of ["Halvex Bot", "钥匙串访问"])
    expect(await call("screen.observe", { app })).toEqual(refused("OFF_LIMITS"));
  expect(await call("screen.input", { action: "click" })).toEqual(refused("LEASE_REQUIRED"));
  expect(await cards()).toBe(before);
  expect((await trail()).filter((line) => line === "screen.access denied")).toHaveLength(7);
});

test("while a Bot holds the screen the window is a small panel that clicks go through", async () => {
  const { page, card, shell } = await joined();
  const main = async () => (await shell.look()).windows.find(({ query }) => !query.solo);
  const isPanel = () =>
    until(async () =>
      expect(await main()).toMatchObject({ floating: true, passing: true, bounds: { width: 380 } }),
    );
  const control = call("screen.control", { action: "start", minutes: 5 });
  await decide(page, (await card()).id, "once");
  expect(await control).toMatchObject({ ok: true });
  await isPanel();
  // The click must not bring the window back.
  expect(await call("screen.input", { action: "click" })).toMatchObject({ ok: true });
  await isPanel();
  await call("screen.control", { action: "release" });
  await until(async () =>
    expect(await main()).toMatchObject({ floating: false, passing: false, minimum: { width: 720 } }),
  );
});

test("what one gateway's Bots were allowed is nothing to another's", async () => {
  const { page, card, cards, shell } = await joined({ channels: { shell: true } });
  /** Allows a command that would go on for long, and gives its number. */
  const begun = async () => {
    const answer = call("shell.run", { command: "echo $$ > begun; exec sleep 100", wait: 0 });
    await decide(page, (await card()).id, "once");
    expect(await answer).toMatchObject({ ok: true });
    const number = await until(() => {
      const told = Number(readFileSync(join(home, "begun"), "utf8"));
      expect(told).toBeGreaterThan(0);
      return told;
    });
    rmSync(join(home, "begun"));
    return number;
  };
  const isOver = (command: number) => until(() => expect(() => process.kill(command, 0)).toThrow("ESRCH"));
  const switched = await begun();
  await page.evaluate(() => halvex.setLocal({ channels: { shell: false } }));
  await isOver(switched);
  await page.evaluate(() => halvex.setLocal({ channels: { shell: true } }));
  const left = await begun();
  const notes = { app: "备忘录" };
  const first = call("screen.observe", notes);
  await decide(page, (await card()).id, "once");
  expect(await first).toMatchObject({ ok: true });
  void call("calendar.add", { title: "周会" });
  const { id } = await card();

  const other = await startServer();
  try {
    await page.evaluate((code) => halvex.pair(code), other.switches.code());
    await until(async () => expect((await shell.look()).dialogs).toHaveLength(1));
    await (await shell.look()).dialogs[0]?.answer(true);
    await until(() => expect(other.devices.connected()).toBe(true));
    await expect(decide(page, id, "once")).rejects.toThrow("这个请求已经过期了");
    await isOver(left);
    const answer = other.devices.call({
      command: "screen.observe",
      params: notes,
      sessionKey: "agent:main:main",
    });
    await decide(page, (await card()).id, "deny");
    expect(await answer).toEqual(refused("DENIED"));
    expect(await cards()).toBe(5);
  } finally {
    await other.stop();
  }
});

test.each([
  [
    "1",
    /^\[selftest\] final$/m,
    ["[selftest] send to main", "[selftest] tool start nodes", "[selftest] tool result nodes", "CHANNEL_OFF"],
  ],
  [
    "watch",
    /^\[watchcheck\] (?:control give|failed) .*/m,
    [
      '[watchcheck] event {"type":"phase","phase":"live"}',
      '"url":"https://example.com/","css":[1280,800]',
      '[watchcheck] control take {"controlled":true,"byYou":true}',
      "[watchcheck] url after https://example.com/orders",
      '[watchcheck] control give {"controlled":false,"byYou":false}',
    ],
  ],
])("the self-check %s tells the developer what it saw", async (name, end, told) => {
  const { shell } = await joined({}, { HALVEX_SELFTEST: name });
  await until(() => expect(shell.output).toMatch(end));
  for (const line of told) expect(shell.output).toContain(line);
  expect(shell.output).not.toContain("failed");
});
