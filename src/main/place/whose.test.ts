import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { hostLayout } from "./layout.ts";
import { claim, handOver } from "./whose.ts";

test("each account finds its own chats, however often others come between", () => {
  const home = mkdtempSync(join(tmpdir(), "halvex-whose-"));
  const layout = hostLayout({ brand: "Halvex Bot", demoBuild: false, portShift: 0 }, home);
  const write = (chat: string) => writeFileSync(join(layout.state, chat), "");
  const chats = () => readdirSync(layout.state);

  // Those of a version that named nobody belong to whoever is there, not to the next who comes.
  mkdirSync(layout.state, { recursive: true });
  write("of ann");
  claim(layout, "ann.example");
  claim(layout, "bob.example:8443");
  handOver(layout, "bob.example:8443");
  expect(chats()).toEqual([]);
  write("of bob");
  for (const [account, chat] of [
    ["ann.example", "of ann"],
    ["ann.example", "of ann"],
    ["bob.example:8443", "of bob"],
  ] as const) {
    handOver(layout, account);
    expect(chats()).toEqual([chat]);
  }

  // The power fails after one account's chats were laid aside, and before another's came.
  handOver(layout, "carl.example");
  rmSync(layout.state, { recursive: true });
  handOver(layout, "ann.example");
  expect(chats()).toEqual(["of ann"]);
  rmSync(home, { recursive: true });
});
