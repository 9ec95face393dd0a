/*
 * Exercises openLocal against a real local.json in a temporary folder, so that reading, changing
 * and writing all pass through the disk. The first tests look at how a change is merged and how
 * unusable values or a broken file are treated. The later ones switch accounts with serve and
 * check which allowances come back and which prohibitions reach the stored allowances of the other
 * account. Within a test the order of writes and serve calls matters, since each starts from what
 * the one before left in the file.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultLocal } from "../../shared/defaults.ts";
import type { LocalSettings, ToolMode } from "../../shared/records.ts";
import { openLocal } from "./local-settings.ts";

let folder: string;
/**
 * The same name that openLocal joins to its folder, so a test can put content there before the
 * store reads it.
 */
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "halvex-local-"));
  file = join(folder, "local.json");
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Reads the raw JSON past storedLocal, which shows what really stands on disk, unknown members
 * included.
 */
const stored = () => JSON.parse(readFileSync(file, "utf8"));

test("changes are laid over what stands, key by key, and a mode can go back to its default", () => {
  const { readLocal, writeLocal } = openLocal(folder);
  expect(readLocal()).toEqual(defaultLocal);
  // What a read hands out is changed on purpose. The next test expects shell false and an empty
  // ask list where the file gives nothing usable, which would fail if these changes had reached
  // the shared defaults.
  readLocal().channels.shell = true;
  readLocal().rules.ask.push("x");
  writeLocal({ channels: { shell: true }, rules: { ask: ["删邮件"], allow: ["看日历"] }, review: false });
  writeLocal({
    tools: { "shell.run": "always", "notes.add": "never" },
    readApps: [{ id: "a.b", name: "甲" }],
  });
  // Null removes the mode of shell.run, while the empty ask list replaces the old one and leaves
  // allow as it was. The notes channel joins shell, which the first write had set.
  const settings = writeLocal({
    tools: { "shell.run": null },
    rules: { ask: [] },
    channels: { notes: true },
  });
  expect(settings).toEqual({
    ...defaultLocal,
    review: false,
    channels: { ...defaultLocal.channels, shell: true, notes: true },
    rules: { ask: [], allow: ["看日历"] },
    tools: { "notes.add": "never" },
    readApps: [{ id: "a.b", name: "甲" }],
  });
  // A second store on the same folder has nothing but the file to go by.
  expect(openLocal(folder).readLocal()).toEqual(settings);
  expect(writeLocal({ readApps: [] }).readApps).toEqual([]);
});

test("what is of the wrong kind counts as absent, an unknown mode asks, and unknown members stay", () => {
  // Two members that this version does not know, one at the top and one inside rules, beside an
  // ask of the wrong kind.
  const newer = { later: { on: true }, rules: { ask: "x", review: ["y"] } };
  const tools = {
    "shell.run": "sometimes",
    "screen.observe": "always",
    "notes.add": "",
    "calendar.add": "never",
  };
  writeFileSync(
    file,
    JSON.stringify({
      ...newer,
      execution: "free",
      channels: { shell: "no", vault: false },
      tools,
      readApps: {},
    }),
  );
  const { readLocal, writeLocal } = openLocal(folder);
  expect(readLocal()).toMatchObject({
    execution: "ask",
    channels: { shell: false, vault: false, calendar: true },
    rules: { ask: [], allow: [] },
    readApps: [],
  });
  // Of the four modes, "sometimes" becomes "ask" and "never" stays; the other two are dropped.
  expect(readLocal().tools).toEqual({ "shell.run": "ask", "calendar.add": "never" });
  // Writing an unrelated key rewrites the whole file, which is where unknown members could get
  // lost.
  writeLocal({ egress: true });
  expect(stored()).toMatchObject({ later: { on: true }, rules: { review: ["y"] }, egress: true });
});

// An array is valid JSON but no record, so understand throws for it just as JSON.parse does for a
// lone brace.
test.each(["{", "[]", ""])("a damaged file (%j) is set aside, never overwritten", (content) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  writeFileSync(file, content);
  const { readLocal, writeLocal } = openLocal(folder);
  expect(readLocal()).toEqual(defaultLocal);
  writeLocal({ review: false });
  // Sorted, the new local.json comes first and the old content, kept under another name, second.
  const [, aside = ""] = readdirSync(folder).sort();
  expect(readFileSync(join(folder, aside), "utf8")).toBe(content);
});

test("the Bots of each account may do what they were allowed, and what is forbidden holds for all", () => {
  const { readLocal, writeLocal, serve } = openLocal(folder);
  const free = {
    execution: "always",
    channels: { notes: true, shell: true },
    rules: { ask: ["付钱"], allow: ["看邮件"] },
    tools: { "shell.run": "always", "notes.add": "always" },
    readApps: [{ id: "a.b", name: "甲" }],
  } as const;
  writeLocal({ ...free, rules: { ask: ["付钱"], allow: ["看邮件"] }, readApps: [...free.readApps] });
  // They were set before anybody asked for whom.
  expect(serve("mine")).toMatchObject(free);

  // No other account is stored yet, so this lands in the current settings alone. The stranger,
  // being new, then gets the defaults with these two prohibitions laid over them, and nothing that
  // "mine" was allowed.
  writeLocal({ channels: { calendar: false }, tools: { "calendar.add": "never" } });
  expect(serve("stranger's")).toMatchObject({
    execution: "ask",
    channels: { ...defaultLocal.channels, calendar: false },
    rules: { ask: ["付钱"], here: ["付钱"], allow: [] },
    readApps: [],
  });
  expect(readLocal().tools).toEqual({ "calendar.add": "never" });

  // Written while the stranger is served. The prohibitions on notes are also laid on the stored
  // allowances of "mine"; the new rule reaches it through the shared ask list and shows up under
  // here, because "mine" had stored just the first rule.
  writeLocal({
    rules: { ask: ["付钱", "发信"] },
    tools: { "notes.add": "never" },
    channels: { notes: false },
  });
  // Switching something on stays with the account served: "mine" still finds mail and calendar
  // off.
  writeLocal({ channels: { mail: true, calendar: true } });
  expect(serve("mine")).toMatchObject({
    ...free,
    channels: { shell: true, notes: false, mail: false, calendar: false },
    rules: { ask: ["付钱", "发信"], here: ["发信"], allow: ["看邮件"] },
    tools: { "shell.run": "always", "notes.add": "never", "calendar.add": "never" },
  });
  expect(serve("stranger's").channels).toMatchObject({ mail: true, shell: false });
});

test("a stricter choice for commands takes back what they were allowed by themselves, for every account", () => {
  const { writeLocal, serve } = openLocal(folder);
  // Sets the mode first and execution second, then tells what is left of the mode.
  const after = (mode: ToolMode, execution: LocalSettings["execution"]) => {
    writeLocal({ tools: { "shell.run": mode } });
    return writeLocal({ execution }).tools["shell.run"];
  };
  // The calls run from left to right on one store. The second goes from "always" to the stricter
  // "ask" and loses its "always"; the third keeps "ask", since execution does not change.
  expect([after("always", "always"), after("always", "ask"), after("ask", "ask")]).toEqual([
    "always",
    undefined,
    "ask",
  ]);
  expect([after("ask", "never"), after("never", "never")]).toEqual([undefined, "never"]);

  serve("mine");
  writeLocal({ execution: "ask", tools: { "shell.run": "always" } });
  serve("stranger's");
  // The stranger is served here, so "mine" can learn of this just through forbidden, which
  // rewrites the stored allowances.
  writeLocal({ execution: "never" });
  expect(serve("mine")).toMatchObject({ execution: "never", tools: {} });
});

test("nobody may do anything after the file was damaged, until the person says so", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { readLocal, writeLocal, checkLocal } = openLocal(folder);
  checkLocal();
  expect(readLocal()).toEqual(defaultLocal);
  writeLocal({ channels: { shell: true } });
  // Sixty characters end in the middle of the object, so the rest no longer parses.
  writeFileSync(file, readFileSync(file, "utf8").slice(0, 60));
  // The first check sets the file aside and writes settings with every channel off. The second
  // finds a readable file and must leave the damaged mark standing.
  checkLocal();
  checkLocal();
  expect(readLocal().damaged).toBe(true);
  expect(Object.values(readLocal().channels)).not.toContain(true);
});
