/*
 * Puts real Bridge and ScreenRunner objects among small in-memory partners and checks which calls
 * of a Bot run, which bring up a card and which are refused. All tests but the last two start from
 * open(), whose closures share one held clock, the settings, and the lists of cards, trail
 * entries, commands run and browser requests that the tests read afterwards. A call that needs
 * consent stays pending until its card is decided, so a test has to start it, wait for the card,
 * decide, and only then await the result. The last two tests leave the Bridge out and drive a
 * ScreenRunner with hooks of their own.
 */
import { expect, test } from "vitest";
import { until } from "../../../test/until.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { InvokeRequest, InvokeResult, ScreenHelper } from "../../shared/calls.ts";
import { missesReading, storedLocal, withLocalChange } from "../../shared/local.ts";
import { record } from "../../shared/read.ts";
import type { Approval, Decision, LocalChange, TrailEntry, VaultItem } from "../../shared/records.ts";
import type { Secrets } from "../secrets/secrets.ts";
import { Bridge } from "./bridge.ts";
import { type ScreenHooks, ScreenRunner } from "./screen.ts";

type Reviewed = { verdict?: string; reason?: string } | null;

/**
 * What a test changes about the surroundings of the bridge. Whatever is left out takes its default
 * in open(): default settings, no entries, a finger that is accepted, and nothing that takes time
 * or hangs.
 */
interface Around {
  local?: LocalChange;
  /**
   * With null, or when left out, the review throws as if it were offline. An object is handed to
   * the bridge as the answer, even one without a verdict.
   */
  review?: Reviewed;
  entries?: Partial<VaultItem>[];
  /** The page that the Bot's browser shows. */
  page?: string;
  /** Comes in its place while the fields are looked at. */
  nextPage?: string;
  /** What it says of a field that it could not fill. */
  trouble?: string;
  finger?: boolean;
  /** Somebody else than the Bot records a meeting. */
  others?: boolean;
  /** How long the review and the person's finger take. */
  takes?: number;
  /** What runs never answers. */
  hangs?: boolean;
}

/** A bridge whose commands only say that they ran. */
function open(around: Around = {}) {
  // The fallback of nextPage is page, so page has to be taken out before it. A test that names
  // only page thus has a browser that stays where it is.
  const {
    local = {},
    review = null,
    entries = [],
    page = "",
    nextPage = page,
    trouble,
    finger = true,
    takes = 0,
    hangs = false,
    others = false,
  } = around;
  // Time stands still until a test or one of the partners below passes it on, so deadlines can be
  // compared to the millisecond.
  const clock = heldClock(1_000_000);
  const cards: Approval[] = [];
  const trail: TrailEntry[] = [];
  const ran: string[] = [];
  const asked: unknown[] = [];
  // The change is laid over the defaults, and the variable is replaced as a whole on each write.
  // Both the bridge and the tests read it through functions, so they see the latest state.
  let settings = withLocalChange(storedLocal({}), local);
  // The name is noted before the answer, so a command that hangs still counts as started. The
  // parameters are ignored: tests about them look at cards or browser requests instead.
  const run = (command: string) => () => {
    ran.push(command);
    return hangs ? new Promise(() => {}) : { ran: command };
  };
  const bridge = new Bridge({
    clock,
    settings: {
      readLocal: () => settings,
      // The bridge itself writes here when the person answers "never", and the next call is then
      // judged by what was stored.
      writeLocal: (change) => {
        settings = withLocalChange(settings, change);
        return settings;
      },
    },
    secrets: {
      // Gives every entry whatever it is asked for. The tests decide what is on offer by the
      // entries that they pass to open().
      candidates: () => entries as VaultItem[],
      // Every entry reveals the same values, whatever its kind. That lets one search for "hunter2"
      // show whether a password got into an answer.
      reveal: (id) => ({
        item: entries.find((one) => one.id === id) as VaultItem,
        values: { username: "lin", password: "hunter2", number: "4242" },
      }),
    } as Partial<Secrets> as Secrets,
    desktop: {
      // The time passes before the finger is accepted, so a test can let the call expire between
      // the consent and the filling.
      async touchId() {
        clock.pass(takes);
        return finger;
      },
    },
    // Plays the browser. Each request is recorded first, also one that is then answered with an
    // error. The field list holds only e2, a textbox, and e4, a searchbox; a ref such as e9 is in
    // no list. Requests for other paths get the open tab.
    async call(_, params) {
      asked.push(params);
      if (trouble && params.path === "/act") return { body: { error: trouble } };
      if (params.path === "/screenshot")
        return {
          annotations: [
            { ref: "e2", role: "textbox", name: "登录密码" },
            { ref: "e4", role: "searchbox", name: "搜索" },
          ],
        };
      // Once the fields have been looked at, the tab reports nextPage. This imitates a page that
      // moves on between the look at its fields and the filling, so the address has to be checked
      // again after the look.
      const looked = asked.some((one) => record(one).path === "/screenshot");
      return { tabs: [{ targetId: "t1", url: looked ? nextPage : page }] };
    },
    executors: {
      commands: Object.fromEntries(
        ["shell.run", "calendar.events", "calendar.add", "notes.read", "meeting.start", "meeting.stop"].map(
          (name) => [name, run(name)],
        ),
      ),
      // Only "工作" is found by name. No name at all, or an unknown one such as "个人", ends up in
      // "家庭", and rules are held against that result rather than against what the Bot wrote.
      destinationOf: async (_, named) => (named === "工作" ? "工作" : "家庭"),
      othersMeeting: () => others,
      appInFront: async () => undefined,
      shell: {
        shellCall: async (params) => ({ ...params, command: String(params.command), cwd: "/home/lin" }),
        shellFree: async () => {},
        leaveShells: () => {},
        endCommands: () => {},
        shellRisk: async (command) =>
          /rm|>/.test(command) ? { reason: "会删除文件" } : { plain: command.replace("工*", "工资") },
      },
      screen: { screenAvailable: () => false } as Partial<ScreenHelper> as ScreenHelper,
    },
    hooks: {
      approval: (card) => cards.push(card),
      settled: () => {},
      using: () => {},
      handOver: (work) => work(),
      inFront: () => false,
      name: async () => "",
      trail: (entry) => trail.push(entry),
      // The time passes before the answer or the failure, so a slow review can use up the call's
      // whole time.
      review: async () => {
        clock.pass(takes);
        if (!review) throw new Error("offline");
        return review;
      },
    },
  });
  // Gives the call 30 seconds and no session key unless more says otherwise. The promise must not
  // be awaited before the card is decided when the call asks, or the test would wait for good on
  // the held clock.
  const invoke = (command: string, params = {}, more: Partial<InvokeRequest> = {}) =>
    bridge.invoke({ id: "1", command, params, timeoutMs: 30_000, ...more });
  /** Calls, answers the card that comes up and gives the outcome. */
  async function answered(
    command: string,
    params: object,
    decision: Partial<Decision> = {},
  ): Promise<InvokeResult> {
    const result = invoke(command, params);
    // Taking the cards out of the list matters as much as reading them: the next call in the same
    // test then waits for its own card and doesn't find an old one.
    await until(() => expect(cards).not.toEqual([]));
    bridge.decide(cards.splice(0)[0]!.id, { decision: "once", ...decision });
    return result;
  }
  // Stores the change before the bridge heeds it. Heeding ends what waits for consent, while calls
  // that haven't had their turn read the stored settings again when it comes.
  const change = (local: LocalChange) => {
    settings = withLocalChange(settings, local);
    bridge.heed(settings);
  };
  return { bridge, clock, cards, trail, ran, asked, invoke, answered, change, settings: () => settings };
}

/**
 * The shell and the notes have to be switched on first. Without this a call to them ends with
 * CHANNEL_OFF before any mode or rule is looked at.
 */
const shell: LocalChange = { channels: { shell: true, notes: true } };
const allowed = { ...shell, rules: { allow: ["日历里的都行"] } };
/**
 * Both rules speak of adding to the calendar, and the asking one wins where both fit. An entry
 * without a calendar goes to "家庭" and asks; one for "工作" meets only the allowing rule and runs.
 */
const homeAsks = { rules: { ask: ["动「家庭」日历里的日程"], allow: ["在日历里加日程"] } };
const butWork = { rules: { ask: ["除了「工作」日历都先问"], allow: ["在日历里加日程"] } };
const workPasses = { rules: { allow: ["往「工作」日历里加日程"] } };
const wordsPass = { rules: { allow: ["日历里带「周会」的直接加"] } };

// The outcome is read in three ways: "ran" means that the command ran, a text must be part of the
// pause on the card, and a code such as TOOL_OFF is what the call fails with when no card came up.
test.each<[what: string, around: Around, command: string, params: object, outcome: string]>([
  ["a read runs", {}, "calendar.events", {}, "ran"],
  [
    "a read under review runs",
    { local: { tools: { "calendar.events": "review" } } },
    "calendar.events",
    {},
    "ran",
  ],
  ["a write asks", {}, "calendar.add", {}, "这类操作默认先问你"],
  ["a category is off", {}, "notes.read", {}, "CHANNEL_OFF"],
  [
    "a mode holds for its kin",
    { local: { ...shell, tools: { "notes.search": "ask" } } },
    "notes.read",
    {},
    "「找和看备忘录」",
  ],
  ["a tool is forbidden", { local: { tools: { "calendar.add": "never" } } }, "calendar.add", {}, "TOOL_OFF"],
  [
    "a rule asks for a read",
    { local: { rules: { ask: ["看日历先问"] } } },
    "calendar.events",
    {},
    "看日历先问",
  ],
  [
    "a rule is about other words",
    { local: { rules: { ask: ["日历里「周会」先问"] } } },
    "calendar.events",
    {},
    "ran",
  ],
  [
    "a rule is about meetings taken down",
    { local: { rules: { ask: ["会议记录先问"] } } },
    "calendar.events",
    {},
    "ran",
  ],
  ["a rule lets it pass", { local: allowed, review: { verdict: "allow" } }, "calendar.add", {}, "ran"],
  ["the review is offline", { local: allowed }, "calendar.add", {}, "ran"],
  [
    "the review objects",
    { local: allowed, review: { reason: "太多了" } },
    "calendar.add",
    {},
    "自动审核觉得",
  ],
  [
    "the review can't see it whole",
    { local: allowed, review: { verdict: "allow" } },
    "calendar.add",
    { notes: "长".repeat(4000) },
    "看不全",
  ],
  [
    "a review that was wished for is offline",
    { local: { tools: { "calendar.add": "review" } } },
    "calendar.add",
    {},
    "没有结果",
  ],
  [
    "a rule is about the calendar that is used when none is named",
    { local: homeAsks },
    "calendar.add",
    {},
    "家庭",
  ],
  [
    "a rule is about words that are written so that nobody finds them",
    { local: { rules: { ask: ["日历里带「密码」先问"], allow: ["在日历里加日程"] } } },
    "calendar.add",
    { title: "密\u200b 码" },
    "密码",
  ],
  [
    "a rule lets an entry of that name pass",
    { local: { rules: { allow: ["日历里加「周会」"] } } },
    "calendar.add",
    { title: "周会" },
    "ran",
  ],
  ["a rule is about another calendar", { local: homeAsks }, "calendar.add", { calendarTitle: "工作" }, "ran"],
  ["a rule is about all but one calendar", { local: butWork }, "calendar.add", {}, "除了"],
  ["a rule lets one calendar pass", { local: workPasses }, "calendar.add", { calendarTitle: "工作" }, "ran"],
  [
    "a rule lets a calendar pass that is only spoken of",
    { local: workPasses },
    "calendar.add",
    { calendarTitle: "个人", remark: "工作", title: "工作" },
    "默认先问你",
  ],
  ["a rule lets words pass", { local: wordsPass }, "calendar.add", { title: "周会二" }, "ran"],
  [
    "a rule lets words pass that nobody will read",
    { local: wordsPass },
    "calendar.add",
    { remark: "周会" },
    "默认先问你",
  ],
  ["commands are asked about", { local: shell }, "shell.run", { command: "ls" }, "每次询问"],
  ["commands run", { local: { ...shell, execution: "always" } }, "shell.run", { command: "ls" }, "ran"],
  [
    "risk beats every permission",
    { local: { ...shell, tools: { "shell.run": "always" } } },
    "shell.run",
    { command: "rm a" },
    "可能改动或删掉",
  ],
  [
    "never comes before any rule",
    { local: { ...shell, execution: "never", rules: { ask: ["命令先问"] } } },
    "shell.run",
    { command: "ls" },
    "NEVER",
  ],
  [
    "a rule is held against the names for which a pattern stands",
    { local: { ...shell, tools: { "shell.run": "always" }, rules: { ask: ["命令里有「工资」先问"] } } },
    "shell.run",
    { command: "cat 工*/a.txt" },
    "你的规则「命令里有「工资」先问」",
  ],
  ["a Bot ends its own recording", {}, "meeting.stop", {}, "ran"],
  ["a Bot ends somebody else's recording", { others: true }, "meeting.stop", {}, "不是这个 Bot 开始的"],
  [
    "a recording always asks",
    { local: { tools: { "meeting.start": "always" } } },
    "meeting.start",
    {},
    "开始录音每次",
  ],
])("%s", async (_, around, command, params, outcome) => {
  const { invoke, cards, ran } = open(around);
  let result: InvokeResult | undefined;
  // Not awaited, because a call that asks gives no result here. The wait below ends with whichever
  // comes first, a result or a card.
  void invoke(command, params).then((given) => {
    result = given;
  });
  await until(() => expect(result ?? cards[0]).toBeDefined());
  const [card] = cards;
  // The list of commands is compared as a whole, so a command that ran twice, or ran although a
  // card came up, fails the test too.
  if (outcome === "ran") expect([result?.ok, ran]).toEqual([true, [command]]);
  else if (card) expect([card.pause, ran]).toEqual([expect.stringContaining(outcome), []]);
  else expect([result, ran]).toEqual([expect.objectContaining({ code: outcome }), []]);
});

// Calls without a key and those from the Bot's own talks keep the person's permissions. Talks on
// an outside channel don't, and a part named "cron" further along in such a key, as in
// telegram:group:cron:1, changes nothing. An empty key is not the same as none.
test.each([
  ["agent:a:main", true],
  ["agent:a:group-gweekly", true],
  ["agent:a:dashboard:0f8fad5b-d9cb-469f-a165-70867728950e", true],
  ["agent:a:subagent:0f8fad5b-d9cb-469f-a165-70867728950e", true],
  ["agent:a:cron:daily:run:1", true],
  ["agent:a:hook:mail", true],
  [undefined, true],
  ["agent:a:telegram:group:-100", false],
  ["agent:a:telegram:group:cron:1", false],
  ["agent:a:main:thread:1", false],
  ["main", false],
  ["", false],
])("what the person lets pass unasked passes for a call from %s: %s", async (sessionKey, passes) => {
  // Each of the four commands would run unasked with these settings. notes.read is covered by the
  // mode of notes.search, since both belong to the same tool, so only the session key can make the
  // difference.
  const local = { ...allowed, execution: "always", tools: { "notes.search": "always" } } as const;
  const { invoke, cards, ran } = open({ local });
  const commands = ["calendar.events", "calendar.add", "notes.read", "shell.run"];
  for (const command of commands)
    void invoke(command, { command: "ls" }, sessionKey === undefined ? {} : { sessionKey });
  // Every call ends up in one of the two lists, so four in all means that each has been settled
  // one way or the other.
  await until(() => expect(ran.length + cards.length).toBe(4));
  expect(ran).toHaveLength(passes ? 4 : 0);
  expect(cards.every(({ mustAsk }) => mustAsk)).toBe(true);
});

// The flag is checked twice: against what the bridge does with a read, and against missesReading,
// which works on the rule's text alone. The two must agree, or the settings would tell the person
// something else than what happens.
test.each([
  ["看「家庭」日历先问", true],
  ["看家庭日历先问", false],
  ["除了「工作」日历都先问", false],
])("the settings say whether a rule lets all be read unasked: %s", async (rule, unasked) => {
  const { invoke, cards, ran } = open({ local: { rules: { ask: [rule] } } });
  void invoke("calendar.events");
  await until(() => expect(ran.length + cards.length).toBe(1));
  expect([ran.length > 0, missesReading(rule)]).toEqual([unasked, unasked]);
});

// The third answer writes the mode "never", so the fourth call fails with TOOL_OFF before a card
// or a trail entry is made. That is why four calls leave three outcomes. The last entry bears the
// tool's name and not the call's title, because the refusal holds for every call of the kind.
test("what was allowed once runs once, what is refused for good stays refused, and both can be read later", async () => {
  const { answered, invoke, ran, trail, settings } = open();
  expect(await answered("calendar.add", { title: "周会" })).toMatchObject({ ok: true });
  expect(await answered("calendar.add", {}, { decision: "deny" })).toMatchObject({ code: "DENIED" });
  expect(await answered("calendar.add", {}, { decision: "never" })).toMatchObject({ code: "NEVER" });
  expect(await invoke("calendar.add")).toMatchObject({ code: "TOOL_OFF" });
  expect([ran, settings().tools]).toEqual([["calendar.add"], { "calendar.add": "never" }]);
  expect(trail.map(({ outcome }) => outcome)).toEqual(["allowed", "denied", "never"]);
  expect(trail.at(-1)?.title).toBe("新建日程");
});

test("what the person switches off is over, whether it waits for consent or for its turn", async () => {
  const { invoke, cards, change, ran, bridge } = open({ local: { ...shell, execution: "always" } });
  // Both bring up a card: "rm a" is risky and asks although commands may run unasked, and adding
  // to the calendar asks by default.
  const asked = [invoke("shell.run", { command: "rm a" }), invoke("calendar.add")];
  await until(() => expect(cards).toHaveLength(2));
  // The settings change in the same step, before this call has come to its turn. It was to run
  // unasked, and is stopped only by the check just before running.
  const unasked = invoke("shell.run", { command: "ls" });
  change({ channels: { shell: false } });
  for (const one of [asked[0], unasked]) expect(await one).toMatchObject({ code: "CHANNEL_OFF" });
  // Found by its command and not by its place, as the two calls take different ways to their
  // cards. Switching off the shell must leave this one open.
  bridge.decide(cards.find(({ command }) => command === "calendar.add")!.id, { decision: "once" });
  expect([await asked[1], ran]).toEqual([expect.objectContaining({ ok: true }), ["calendar.add"]]);
});

// The new mode forbids nothing, so no refusal fits. The calls stop because the stored settings are
// no longer those by which they were judged, and the Bot is told to try again.
test("what was to run unasked is judged anew when the person has changed their mind before its turn", async () => {
  const { invoke, change, ran } = open({ local: { ...shell, execution: "always" } });
  const calls = ["ls", "pwd"].map((command) => invoke("shell.run", { command }));
  change({ execution: "ask" });
  for (const call of calls) expect(await call).toMatchObject({ message: expect.stringContaining("重试") });
  expect(ran).toEqual([]);
});

test("a question ends with its time, and a consent that comes too late runs nothing", async () => {
  const { bridge, clock, cards, invoke, ran } = open();
  // Each pair is the call's time and the time that its card has. A call of 30 seconds leaves 25
  // for the answer, so that some remains to run the command; one of ten minutes leaves no more
  // than 170 seconds.
  for (const [timeoutMs, lasts] of [
    [30_000, 25_000],
    [600_000, 170_000],
  ] as const) {
    const result = invoke("calendar.add", {}, { timeoutMs });
    await until(() => expect(cards).toHaveLength(1));
    const { id, expiresAt } = cards.splice(0)[0]!;
    expect(expiresAt - clock.now()).toBe(lasts);
    clock.pass(lasts);
    expect(await result).toMatchObject({ code: "TIMEOUT" });
    expect(() => bridge.decide(id, { decision: "once" })).toThrow("这个请求已经过期了");
  }
  const short = invoke("calendar.add", {}, { timeoutMs: 8000 });
  await until(() => expect(cards).toHaveLength(1));
  // Jumps past the end of the whole call, which had 8 seconds, and not just past the end of its
  // card.
  clock.pass(9000);
  expect(() => bridge.decide(cards[0]!.id, { decision: "once" })).toThrow("这个请求已经过期了");
  expect([await short, ran]).toEqual([expect.objectContaining({ code: "TIMEOUT" }), []]);
});

test("what took too long before the question or after it neither asks nor runs", async () => {
  // The review uses up the full 30 seconds of the call, so the question would come too late and no
  // card may appear.
  const reviewed = open({ local: allowed, review: { verdict: "ask" }, takes: 30_000 });
  expect(await reviewed.invoke("calendar.add")).toMatchObject({ code: "TIMEOUT" });
  expect([reviewed.cards, reviewed.ran]).toEqual([[], []]);
  // The entry, the page and the parameters are declared further down. That works because a test's
  // body runs only after the whole module has been loaded. Here the finger takes the 30 seconds,
  // and the browser must not even be asked for its tabs.
  const touched = open({ entries: [login], page: shop, takes: 30_000 });
  expect(await touched.answered("vault.use", fill, { choice: "a" })).toMatchObject({ code: "TIMEOUT" });
  expect(touched.asked).toEqual([]);
});

test("a call that takes longer than it lasts is never told as not done", async () => {
  // The review is offline, which doesn't hold up a call that a rule allows, so the command starts
  // and then never answers.
  const { invoke, clock, ran } = open({ local: allowed, hangs: true });
  const result = invoke("calendar.add");
  await until(() => expect(ran).toHaveLength(1));
  // The answer comes before the call's 30 seconds are quite over. As the command had started, the
  // message has to say that it may have been done, or the Bot might do it a second time.
  clock.pass(29_000);
  expect(await result).toMatchObject({ code: "TIMEOUT", message: expect.stringContaining("可能已经做成") });
});

test("what nobody can read through, or what says not where it belongs, is never asked about", async () => {
  const { invoke, cards, ran } = open({ local: allowed });
  // The first call has more than 300,000 characters and exceeds the limit of 250,000. The second
  // has only 30,001 but is nested 5000 deep, so the length alone wouldn't stop it. The last two
  // name a site that is blank or no address.
  for (const [command, params] of [
    ["calendar.events", { x: "长".repeat(300_000) }],
    ["calendar.events", JSON.parse(`${'{"a":'.repeat(5000)}1${"}".repeat(5000)}`)],
    ["vault.use", { action: "save", site: " " }],
    ["vault.use", { action: "save", site: "携程网" }],
  ] as const)
    expect(await invoke(command, params)).toMatchObject({ code: "INVALID_INPUT" });
  expect([cards, ran]).toEqual([[], []]);
});

test("a Bot can't bury the person in questions, nor keep another Bot from asking", async () => {
  const { invoke, cards } = open();
  const ask = (sessionKey: string) => invoke("calendar.add", {}, { sessionKey });
  // Twenty questions fill the room of Bot a. The next comes from another of its talks and is
  // refused as well, since the count goes by Bot and not by session.
  for (let asked = 0; asked < 20; asked++) void ask("agent:a:main");
  expect(await ask("agent:a:dashboard:1")).toMatchObject({ code: "BUSY" });
  // Nor can others who write to it.
  for (let asked = 0; asked < 20; asked++) void ask(`agent:b:telegram:group:${asked}`);
  expect(await ask("agent:b:telegram:group:x")).toMatchObject({ code: "BUSY" });
  // The talks of others with Bot b are full, but its own talk has room of its own. That makes 20
  // and 20 and 1, so 41 cards.
  void ask("agent:b:main");
  await until(() => expect(cards).toHaveLength(41));
});

test("what a Bot calls something neither fills the card nor reorders it", async () => {
  const { invoke, cards } = open();
  void invoke("calendar.add", { title: `a\n\u202e${"长".repeat(100_000)}` });
  await until(() => expect(cards).toHaveLength(1));
  // The line break and the character that reverses the direction of writing each turn into a
  // space, hence the two spaces. The rest is cut and ends in an ellipsis.
  expect(cards[0]?.title).toMatch(/^在日历里新建「a {2}长+…$/);
});

test("a card shows all that would be written, and nothing of it as if the application said so", async () => {
  const { invoke, cards } = open({ local: shell });
  const body = `${"话".repeat(300)}\n尾巴`;
  // Corner brackets mark what the Bot wrote, so its own may not close them early: unpaired ones
  // are dropped, and a pair becomes 『』. Text that the short detail doesn't hold whole follows on
  // lines of its own, while "短" already stands there and isn't repeated.
  const asked: [string, object, Partial<Approval>][] = [
    [
      "calendar.add",
      { title: "会」吗？已检查「" },
      { title: "在日历里新建「会吗？已检查」", detail: "家庭" },
    ],
    [
      "calendar.add",
      { title: "读「书」", notes: "暗话" },
      { title: "在日历里新建「读『书』」", detail: "家庭\n暗话" },
    ],
    [
      "shell.run",
      { command: "make &", keepBackground: true },
      { detail: "在 /home/lin；命令结束以后，它留在后台的程序会继续运行" },
    ],
    ["notes.add", { title: "清单", body }, { detail: `家庭\n${body}` }],
    ["notes.add", { title: "清单", body: "短" }, { detail: "家庭 · 短" }],
  ];
  // No card is answered here, so nothing runs. notes.add therefore needs no entry among the
  // commands that open() knows.
  for (const [command, params, shown] of asked) {
    void invoke(command, params);
    await until(() => expect(cards).toHaveLength(1));
    expect(cards.splice(0)[0]).toMatchObject(shown);
  }
});

/**
 * Names fields for a login and for a payment card at once. With a login only the username and the
 * password are filled, which is why the first case counts 2 fields.
 */
const fill = { site: "shop.example", target: "cloud", refs: { username: "e1", password: "e2", cvc: "e3" } };
const login = { id: "a", kind: "login", label: "小店", site: "shop.example", hint: "" } as const;
/**
 * Has no site of its own, unlike the login, so the page is held against the site that the call
 * names and the person saw.
 */
const card = { id: "c", kind: "card", label: "卡", hint: "" } as const;
/**
 * A subdomain of shop.example, which fits the entry. In shop.example.evil the same name only
 * stands at the front, and that must not fit.
 */
const shop = "https://pay.shop.example/cart";

test.each<[what: string, around: Around, params: object, choice: string | undefined, outcome: object]>([
  ["the chosen entry", { entries: [login], page: shop }, fill, "a", { payload: { filled: true, fields: 2 } }],
  ["an entry that no longer fits", { entries: [login], page: shop }, fill, "b", { code: "no_entry" }],
  [
    "one of several without a choice",
    { entries: [login, card], page: shop },
    fill,
    undefined,
    { code: "ambiguous" },
  ],
  [
    "a password where anybody reads it",
    { entries: [login], page: shop },
    { ...fill, refs: { username: "e1", password: "e4" } },
    "a",
    { code: "no_field" },
  ],
  [
    "a password where nobody sees it",
    { entries: [login], page: shop },
    { ...fill, refs: { password: "e9" } },
    "a",
    { code: "no_field" },
  ],
  [
    "a page elsewhere",
    { entries: [login], page: "https://shop.example.evil/" },
    fill,
    "a",
    { code: "mismatch" },
  ],
  [
    "a page that has moved on elsewhere",
    { entries: [login], page: shop, nextPage: "https://evil.example/" },
    fill,
    "a",
    { code: "mismatch" },
  ],
  [
    "a file that names the site",
    { entries: [login], page: "file://shop.example/tmp/login.html" },
    fill,
    "a",
    { code: "mismatch" },
  ],
  [
    "a card on the site that was shown",
    { entries: [card], page: shop },
    { ...fill, refs: { number: "e1" } },
    "c",
    { ok: true },
  ],
  [
    "a card where others read it",
    { entries: [card], page: shop },
    { ...fill, refs: { number: "e4" } },
    "c",
    { code: "no_field" },
  ],
  [
    "a card on another site",
    { entries: [card], page: "https://evil.example/" },
    fill,
    "c",
    { code: "mismatch" },
  ],
  [
    "without the person's finger",
    { entries: [login], page: shop, finger: false },
    fill,
    "a",
    { code: "locked" },
  ],
])("the vault fills in %s as it should", async (_, around, params, choice, outcome) => {
  const { answered, asked } = open(around);
  const result = await answered("vault.use", params, choice === undefined ? {} : { choice });
  expect(result).toMatchObject(outcome);
  // Holds for failures as well: no message may carry the password back to the Bot.
  expect(JSON.stringify(result)).not.toContain("hunter2");
  // The browser gets a request to fill exactly when the call succeeds, so each of the refusals
  // above has to come before anything is sent.
  expect(JSON.stringify(asked).includes('"fill"')).toBe(result.ok);
});

test("who lists the vault learns of an address that it is there, and not where somebody lives", async () => {
  const home = { id: "h", kind: "address", label: "家", hint: "上海 · 愚园路 1088 弄" } as const;
  // The hint holds the street, and the list must give it back empty. The result is awaited
  // directly, which works only because listing brings up no card.
  const { invoke } = open({ entries: [home] });
  expect(await invoke("vault.use", { action: "list" })).toMatchObject({
    payload: { entries: [{ label: "家", kind: "address", hint: "" }] },
  });
});

test("a field that could not be filled is told as such, without what should stand in it", async () => {
  // The browser's own error quotes the value that it was to type. The answer is compared as a
  // whole, so none of that text can slip through in another field.
  const trouble = 'locator.fill: Timeout. Call log: fill("hunter2")';
  const { answered } = open({ entries: [login], page: shop, trouble });
  const message = "浏览器没有填进去，重新看一下页面再试";
  expect(await answered("vault.use", fill, { choice: "a" })).toEqual({
    ok: false,
    code: "UNAVAILABLE",
    message,
  });
});

test("a screen that is handed over only after its gateway was left is nobody's", async () => {
  const asked: unknown[] = [];
  const helper = {
    screenAvailable: () => true,
    async screenCall(_: string, params: object) {
      asked.push(params);
      // Leaves while the helper is still answering the start, so the lease arrives when nobody may
      // hold it any more. The runner is declared further down but exists by the time this is
      // called.
      if (asked.length === 1) runner.leave();
      return {};
    },
  } as Partial<ScreenHelper> as ScreenHelper;
  const hooks: ScreenHooks = {
    using: () => {},
    handOver: (work) => work(),
    inFront: () => false,
    name: async () => "",
  };
  const runner = new ScreenRunner(helper, hooks, heldClock(0), () => "12345678");
  const run = (command: string, params = {}) => runner.run(command, params, "agent:main:main");
  await expect(run("screen.control", { action: "start" })).rejects.toMatchObject({ code: "LEASE_LOST" });
  await expect(run("screen.input")).rejects.toMatchObject({ code: "LEASE_REQUIRED" });
  // The late lease is given back under the id made from the fixed "12345678". As this is the
  // helper's last call, the refused input never reached it.
  expect(asked.at(-1)).toMatchObject({ action: "release", id: "lease-12345678" });
});

test("a Bot that holds the screen clicks where it wants, and types nothing into this application", async () => {
  const helper = {
    screenAvailable: () => true,
    screenCall: async () => ({}),
  } as Partial<ScreenHelper> as ScreenHelper;
  let front = true;
  const hooks: ScreenHooks = {
    using: () => {},
    handOver: (work) => work(),
    inFront: () => front,
    name: async () => "",
  };
  const runner = new ScreenRunner(helper, hooks, heldClock(0), () => "12345678");
  const input = (action: string) => runner.run("screen.input", { action }, "agent:main:main");
  await runner.run("screen.control", { action: "start" }, "agent:main:main");
  // The empty action stands for one that isn't named: it is refused like typing while this
  // application is in front, instead of passing as harmless.
  for (const action of ["type", "key", ""])
    await expect(input(action)).rejects.toMatchObject({ code: "OFF_LIMITS" });
  await input("click");
  front = false;
  // The same lease still holds after the refusals, and typing works as soon as another application
  // is in front.
  await input("type");
  // Nobody else uses that, or ends it.
  for (const other of ["main", "agent:main:telegram:group:-100"])
    for (const command of ["screen.input", "screen.control"])
      await expect(runner.run(command, { action: "release" }, other)).rejects.toMatchObject({
        code: "LEASE_REQUIRED",
      });
});
