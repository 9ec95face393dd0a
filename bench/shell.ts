import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Host } from "../src/shared/channels.ts";
import { startShell, stopShells } from "../test/shell.ts";
import { middle } from "./chat/measures.ts";
import { longestTask } from "./trace/trace.ts";

declare const halvex: Host;

/** When a process of this machine began, from Linux's own record of it. */
function begun(pid: number): number {
  const ticks = Number(readFileSync(`/proc/${pid}/stat`, "utf8").split(") ")[1]!.split(" ")[19]);
  const up = Number(readFileSync("/proc/uptime", "utf8").split(" ")[0]);
  return Date.now() - (up - ticks / 100) * 1000;
}

/** When the page of a new shell was painted, after the start of the shell and after that of its browser. */
async function start(environment = {}): Promise<{ shell: number; browser: number }> {
  const started = Date.now();
  const shell = startShell({ environment });
  // A second client of the browser would slow the page down: it joins when the page has had time to be painted.
  while (!(await shell.look()).windows.some(({ visible }) => visible)) await wait(50);
  await wait(1000);
  const page = await shell.page();
  const painted = await page.evaluate(async () => {
    for (;;) {
      const paint = performance.getEntriesByName("first-paint")[0];
      if (paint) return performance.timeOrigin + paint.startTime;
      await new Promise((done) => setTimeout(done, 10));
    }
  });
  const browser = begun((await shell.look()).browser);
  await stopShells();
  return { shell: painted - started, browser: painted - browser };
}

async function starts() {
  const bare = mkdtempSync(join(tmpdir(), "halvex-bare-"));
  writeFileSync(join(bare, "index.html"), "<!doctype html>Halvex Bot");
  const ours: number[] = [];
  const floor: number[] = [];
  for (let run = 0; run < 7; run++) {
    ours.push((await start()).shell);
    floor.push((await start({ HALVEX_PAGES: bare })).browser);
  }
  rmSync(bare, { recursive: true });
  return {
    "from the start of the shell, ms": middle(ours),
    "the browser alone with a page of two words, ms": middle(floor),
    "beyond that (at most 300)": middle(ours) - middle(floor),
  };
}

async function calls() {
  const page = await startShell().page();
  const times = await page.evaluate(async () => {
    const text = "x".repeat(1024);
    const ask = halvex.state as (padding: string) => Promise<unknown>;
    const times: number[] = [];
    for (let run = 0; run < 1100; run++) {
      const began = performance.now();
      await ask(text);
      if (run >= 100) times.push(performance.now() - began);
    }
    return times;
  });
  await stopShells();
  const sorted = times.sort((a, b) => a - b);
  return { "median, ms": sorted[500]!, "99th percentile, ms": sorted[990]! };
}

/** The most that a page does in one go while it hands the shell 20 MB, in the pieces in which files are sent. */
async function file() {
  const page = await startShell().page();
  await page.getByRole("button").first().waitFor();
  await page.waitForTimeout(2000);
  const texts = await page.evaluateHandle(() => [8, 8, 4].map((size) => btoa("x".repeat(size * 2 ** 20))));
  await page.waitForTimeout(500);
  const longest = await longestTask(await page.context().newCDPSession(page), () =>
    texts.evaluate(async (texts) => {
      const ask = halvex.state as (padding: string) => Promise<unknown>;
      for (const text of texts) await ask(text);
    }),
  );
  await stopShells();
  return { "longest task, ms (under 50)": longest };
}

export const cases = [
  { name: "start to first paint", run: starts },
  { name: "a file of 20 MB on its way to the shell", run: file },
  { name: "host call of 1 KB, there and back", run: calls },
];
