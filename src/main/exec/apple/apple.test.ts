import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { type Part, standIns } from "../../../../dev/tools/tools.ts";
import { until } from "../../../../test/until.ts";
import { Failure } from "../../../shared/calls.ts";
import { appleCommands } from "./apple.ts";
import { jxaRunner } from "./jxa.ts";
import { appInFront } from "./scripts.ts";

/** Plays the applications; the system's runner is only a program around it. */
const { appsIn, runScript } = (await import(
  String(new URL("../../../../dev/apps/apps.mjs", import.meta.url))
)) as {
  appsIn(text: string): object;
  runScript(source: string, argument: string, apps: object): string;
};

const now = Date.UTC(2026, 11, 1, 8);

/** The commands on a Mac whose applications hold these objects. */
function mac(described: object) {
  const apps = appsIn(JSON.stringify(described));
  const commands = appleCommands(
    async (source, input) => JSON.parse(runScript(source, JSON.stringify(input), apps)),
    () => now,
  );
  return {
    ask: async (command: keyof typeof commands, params: object = {}) => commands[command]({ ...params }, ""),
    apps: () => JSON.parse(JSON.stringify(apps)),
  };
}

test("what the person has before them is never this application", () => {
  const app = (name: string, more = {}) => ({ bundleIdentifier: name, localizedName: name, ...more });
  const inFront = (...open: object[]) =>
    JSON.parse(runScript(appInFront, JSON.stringify({ pid: 7 }), { open })).id;
  const ours = [app("com.halvex.bot"), app("Electron", { processIdentifier: 7 })];
  expect(inFront(app("钉钉"), app("Safari"))).toBe("钉钉");
  expect(inFront(...ours, app("菜单", { layer: 25 }), app("Safari"), app("钉钉"))).toBe("Safari");
  expect(inFront(...ours)).toBeUndefined();
});

/** The application itself is asked where the system's library of events can't be had. */
test.each([{ leave: "none" }, { leave: "none", answer: "crash" }, { leave: "absent" }])(
  "the events of the days ahead are listed by their start: %j",
  async (library) => {
    const event = (summary: string, startDate: string) => ({
      summary,
      startDate,
      endDate: startDate,
      alldayEvent: false,
    });
    const { ask } = mac({
      Calendar: {
        ...library,
        calendars: [
          {
            name: "工作",
            events: [event("三", "2026-12-03T01:00:00Z"), event("太晚", "2026-12-09T01:00:00Z")],
          },
          { name: "坏的", events: { locked: true } },
          {
            name: "家",
            events: [event("刚开始", "2026-12-01T08:00:00Z"), event("二", "2026-12-02T01:00:00Z")],
          },
        ],
      },
    });
    const start = "2026-12-02T01:00:00.000Z";
    const { events } = (await ask("calendar.events")) as { events: object[] };
    expect(events).toEqual([
      { title: "二", start, end: start, allDay: false, location: "", calendar: "家" },
      expect.objectContaining({ title: "三", calendar: "工作" }),
    ]);
    expect(await ask("calendar.events", { limit: 0 })).toMatchObject({ events: [{ title: "二" }] });
    await expect(ask("calendar.events", { startISO: "明天" })).rejects.toThrow("时间不对：明天");
  },
);

test("an event that comes every week is there each time", async () => {
  const startDate = "2026-09-07T01:00:00.000Z";
  const meeting = { summary: "周会", startDate, endDate: "2026-09-07T02:00:00.000Z", days: 7 };
  const { ask } = mac({ Calendar: { calendars: [{ name: "工作", events: [meeting] }] } });
  expect(await ask("calendar.events", { endISO: "2026-12-15T00:00:00Z" })).toMatchObject({
    events: [
      { title: "周会", start: "2026-12-07T01:00:00.000Z", end: "2026-12-07T02:00:00.000Z" },
      { start: "2026-12-14T01:00:00.000Z" },
    ],
  });
});

test.each([
  ["the person refuses", { leave: "none", answer: "refused", calendars: [] }, /not authorized/],
  ["nobody answers", { leave: "none", answer: "none", calendars: [] }, /not authorized/],
  ["no calendar answers", { leave: "absent", calendars: [{ name: "a", events: { locked: true } }] }, /-1728/],
])("no events are reported where %s", async (_, calendar, failure) => {
  await expect(mac({ Calendar: calendar }).ask("calendar.events")).rejects.toThrow(failure);
});

test("what is added goes where it was asked to, else to the usual place", async () => {
  const calendars = [
    { name: "节日", writable: false },
    { name: "家", writable: true, events: [] },
  ];
  const { ask, apps } = mac({
    Calendar: { calendars },
    Reminders: {
      lists: [
        { name: "提醒", reminders: [] },
        { name: "买", reminders: [] },
      ],
    },
    Notes: { accounts: [{ folders: [{ name: "备忘录", notes: [] }] }] },
  });
  const hostile = `"); Application("Finder"); //`;
  expect(await ask("calendar.add", { title: hostile, calendarTitle: "没有" })).toEqual({
    created: true,
    calendar: "家",
    title: hostile,
    start: "2026-12-01T08:00:00.000Z",
    end: "2026-12-01T09:00:00.000Z",
  });
  const day = "2026-12-25";
  for (const times of [{ startISO: day }, { startISO: day, endISO: `${day}T09:00` }, { endISO: day }])
    await ask("calendar.add", { title: "体检", ...times });
  const whole = apps().Calendar.calendars[1].events.map(
    (event: { alldayEvent: boolean }) => event.alldayEvent,
  );
  expect(whole).toEqual([false, true, false, false]);
  expect(await ask("reminders.add", { title: "牛奶", listName: "买" })).toMatchObject({
    list: "买",
    due: null,
  });
  await ask("reminders.add", { title: "体检", dueISO: "2026-12-25" });
  expect(apps().Reminders.lists[0].reminders).toMatchObject([
    { alldayDueDate: new Date(2026, 11, 25).toJSON() },
  ]);
  expect(await ask("notes.add", { title: " <b>&", body: "一\r\n\n<i>" })).toMatchObject({
    folder: "备忘录",
    title: "<b>&",
  });
  expect(apps().Notes.accounts[0].folders[0].notes[0].body).toBe(
    "<div><h1>&lt;b&gt;&amp;</h1></div><div>一</div><div><br></div><div>&lt;i&gt;</div>",
  );
  await expect(ask("notes.add", { title: " " })).rejects.toThrow("title 要填");
});

test("reminders are listed by their state, list by list, until there are enough", async () => {
  const reminder = (name: string, completed: boolean) => ({ name, completed });
  const { ask } = mac({
    Reminders: {
      lists: [
        { name: "a", reminders: [reminder("1", false), reminder("2", true)] },
        {
          name: "b",
          reminders: [{ ...reminder("3", false), dueDate: "2026-12-05T00:00:00.000Z", body: "x" }],
        },
      ],
    },
  });
  const titles = async (params: object) =>
    ((await ask("reminders.list", params)) as { reminders: { title: string }[] }).reminders.map(
      (one) => one.title,
    );
  expect(await titles({})).toEqual(["1", "3"]);
  expect(await titles({ status: "completed" })).toEqual(["2"]);
  expect(await titles({ status: "all", limit: 2 })).toEqual(["1", "2"]);
  expect(await ask("reminders.list")).toMatchObject({
    reminders: [
      { due: null, notes: "" },
      { due: "2026-12-05T00:00:00.000Z", notes: "x", list: "b" },
    ],
  });
});

test("notes are found and read; locked ones are passed over", async () => {
  const note = (id: number, name: string, plaintext: unknown) => ({
    id: `x-coredata://${id}`,
    name,
    plaintext,
    modificationDate: "2026-11-30T00:00:00.000Z",
  });
  const notes = [
    note(1, "锁", { locked: true }),
    note(2, "Plan", "a\n\n b"),
    note(3, "x", `the PLAN${"字".repeat(20_000)}`),
  ];
  const { ask } = mac({ Notes: { accounts: [{ folders: [{ name: "工作", notes }] }] } });
  expect(await ask("notes.search", { query: " plan " })).toMatchObject({
    notes: [{ title: "Plan", folder: "工作", snippet: "a b" }, { title: "x" }],
    scanned: 3,
    total: 3,
  });
  expect(await ask("notes.read", { id: "x-coredata://3" })).toMatchObject({
    truncated: true,
    folder: "工作",
  });
  await expect(ask("notes.read", { id: "x-coredata://9" })).rejects.toMatchObject({ code: "NO_NOTE" });
  await expect(ask("notes.read", { id: "9" })).rejects.toMatchObject({ code: "INVALID_INPUT" });
});

test.each<[Part, string, RegExp]>([
  [{}, "", /^$/],
  [{ fail: "error: Not authorized to send Apple events to Notes. (-1743)" }, "PERMISSION", /^需要授权/],
  [{ fail: "warning\nexecution error: 停了" }, "UNAVAILABLE", /^execution error: 停了$/],
  [{ hang: true }, "UNAVAILABLE", /60 秒/],
])(
  "a runner that plays %j answers %s",
  async (part, code, message) => {
    const folder = mkdtempSync(join(tmpdir(), "halvex-apple-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const tools = standIns(folder);
    tools.play("osascript", part);
    const jxa = jxaRunner(tools.path("osascript"), part.hang ? 1000 : undefined);
    const asked = appleCommands(jxa, () => now)["reminders.add"]({ title: "牛奶" }, "");
    if (code) await expect(asked).rejects.toMatchObject({ code, message: expect.stringMatching(message) });
    else expect(await asked).toMatchObject({ created: true, title: "牛奶" });
  },
  30_000,
);

test("what is longer than a program can be handed is refused in words", async () => {
  const asked = jxaRunner(process.execPath)("", { title: "长".repeat(2_000_000) });
  await expect(asked).rejects.toMatchObject({
    code: "INVALID_INPUT",
    message: expect.stringMatching("太长"),
  });
});

test("a Bot that asks for much keeps no other waiting", async () => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-apple-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const program = join(folder, "osascript");
  writeFileSync(program, "#!/bin/sh\nsleep 0.05\necho 1\n", { mode: 0o755 });
  const jxa = jxaRunner(program);
  const order: string[] = [];
  const ask = (bot: string) => jxa("", {}, { sessionKey: `agent:${bot}:main` }).then(() => order.push(bot));
  await Promise.all([...Array.from({ length: 24 }, () => ask("greedy")), ask("modest")]);
  expect(order.indexOf("modest")).toBeLessThan(12);
});

test("what may not begin any more when its turn comes never does", async () => {
  const jxa = jxaRunner(process.execPath);
  const off = new Failure("CHANNEL_OFF", "");
  const checkStill = () => {
    throw off;
  };
  for (let calls = 0; calls < 6; calls++) await expect(jxa("", {}, { checkStill })).rejects.toBe(off);
});

test("a crowd of calls starts a few scripts at a time, and none outlives the application", async () => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-apple-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [program, started] = [join(folder, "osascript"), join(folder, "started")];
  writeFileSync(program, `#!/bin/sh\necho $$ >> ${started}\nexec sleep 60\n`, { mode: 0o755 });
  const ended = new AbortController();
  const jxa = jxaRunner(program, undefined, ended.signal);
  const asked = Promise.allSettled(Array.from({ length: 40 }, () => jxa("", {})));
  const running = () => readFileSync(started, "utf8").trim().split("\n").map(Number);
  await until(() => expect(running()).toHaveLength(4));
  ended.abort();
  await asked;
  expect(running()).toHaveLength(4);
  for (const pid of running()) await until(() => expect(() => process.kill(pid, 0)).toThrow());
});
