/*
 * Runs the search and read commands on real files in a temporary folder that is made before each
 * test and deleted after it. The helper writes notes, a config that lists the vaults, and hands
 * back both commands bound to that config. Links are added by the tests themselves after that,
 * since the helper writes only plain files.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { obsidianCommands } from "./notes.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "halvex-obsidian-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Writes notes, each a minute older than the one before, and answers the commands on their vaults. */
function vaults(notes: Record<string, string>) {
  for (const [index, [path, text]] of Object.entries(notes).entries()) {
    const file = join(folder, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
    // Fixed times make the order certain: the first note listed is the newest, the second 60
    // seconds older.
    utimesSync(file, 0, 1_800_000_000 - 60 * index);
  }
  const config = join(folder, "obsidian.json");
  // No test writes a note below "gone", so that folder doesn't exist and the vault has to drop
  // out, as does the entry that is a bare number.
  const paths = ["工作", "家", "gone"].map((name) => ({ path: join(folder, name), ts: 1 }));
  writeFileSync(config, JSON.stringify({ vaults: { ...paths, broken: 3 } }));
  const commands = obsidianCommands(config);
  return {
    search: async (params: object) =>
      await (commands["obsidian.search"]({ ...params }, "") as Promise<Found>),
    read: async (params: object) => commands["obsidian.read"]({ ...params }, ""),
  };
}
interface Found {
  notes: { path: string; snippet: string; title: string }[];
  vaults: string[];
}

test("notes are found by text and title, vault by vault, the newest first", async () => {
  const { search } = vaults({
    "工作/计划.md": `${"前".repeat(80)}\n\n预算 Budget 在这里`,
    "工作/子/BUDGET.MD": "没有那个词",
    "工作/.trash/budget.md": "budget",
    "工作/budget.txt": "budget",
    "家/a.md": "budget\n第一行",
  });
  // Were the link followed, a.md would turn up a second time, under 工作.
  symlinkSync(join(folder, "家"), join(folder, "工作/link"));
  const { notes, vaults: names } = await search({ query: " BUDGET " });
  expect(notes.map(({ path, title }) => [path, title])).toEqual([
    ["计划.md", "计划"],
    ["子/BUDGET.MD", "BUDGET.MD"],
    ["a.md", "a"],
  ]);
  // "budget" begins at 85 in the first text, so the snippet starts at 25 and keeps 55 of the 80
  // characters. The second note matches by title alone and shows its beginning.
  expect(notes.map(({ snippet }) => snippet)).toEqual([
    `${"前".repeat(55)} 预算 Budget 在这里`,
    "没有那个词",
    "budget 第一行",
  ]);
  expect(names).toEqual(["工作", "家"]);
  expect((await search({ limit: 1, vault: "家" })).notes).toMatchObject([{ path: "a.md", snippet: "" }]);
  await expect(search({ vault: "x" })).rejects.toThrow("没有叫「x」的 Obsidian 库，有这些：工作、家");
});

test("a note is read from inside its vault alone", async () => {
  const { read } = vaults({
    "工作/a.md": "字".repeat(20_001),
    "家/b.md": "二",
    "outside.md": "x",
    "家/c.md/d": "",
  });
  // The link's own path lies within the vault; only its target is outside.
  symlinkSync(join(folder, "outside.md"), join(folder, "工作/link.md"));
  expect(await read({ path: "a.md" })).toMatchObject({ text: "字".repeat(20_000), truncated: true });
  expect(await read({ path: "b.md" })).toMatchObject({
    vault: "家",
    title: "b",
    text: "二",
    truncated: false,
  });
  // In turn: two paths that lead out, a link that does, a folder named like a note, a path through
  // a file, and nothing at all.
  for (const path of ["../outside.md", join(folder, "outside.md"), "link.md", "c.md", "a.md/x.md", "gone.md"])
    await expect(read({ path })).rejects.toMatchObject({ code: "NO_NOTE" });
  await expect(read({ path: "a.txt" })).rejects.toMatchObject({ code: "INVALID_INPUT" });
});

test("without Obsidian there is nothing to search", async () => {
  const commands = obsidianCommands(join(folder, "none.json"));
  for (const run of Object.values(commands))
    await expect(run({ path: "a.md" }, "")).rejects.toMatchObject({ code: "NO_VAULT" });
});
