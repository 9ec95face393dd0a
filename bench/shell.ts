import { readFileSync } from "node:fs";
import type { Host } from "../src/shared/channels.ts";
import { startShell, stopShells } from "../test/shell.ts";

declare const halvex: Host;

const middle = (list: number[]) => list.sort((a, b) => a - b)[list.length >> 1]!;

/** When a process of this machine began, from Linux's own record of it. */
function begun(pid: number): number {
  const ticks = Number(readFileSync(`/proc/${pid}/stat`, "utf8").split(") ")[1]!.split(" ")[19]);
  const up = Number(readFileSync("/proc/uptime", "utf8").split(" ")[0]);
  return Date.now() - (up - ticks / 100) * 1000;
}

async function starts() {
  const fromShell: number[] = [];
  const fromBrowser: number[] = [];
  for (let run = 0; run < 5; run++) {
    const started = Date.now();
    const shell = startShell();
    const page = await shell.page();
    const painted = await page.evaluate(async () => {
      for (;;) {
        const paint = performance.getEntriesByName("first-paint")[0];
        if (paint) return performance.timeOrigin + paint.startTime;
        await new Promise((done) => setTimeout(done, 10));
      }
    });
    fromShell.push(painted - started);
    fromBrowser.push(painted - begun((await shell.look()).browser));
    await stopShells();
  }
  return {
    "from the start of the shell, ms": middle(fromShell),
    "from the start of the browser, ms": middle(fromBrowser),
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

/** The tasks of a page that hands the shell a file of 20 MB, in the pieces in which files are sent. */
async function file() {
  const page = await startShell().page();
  const longest = await page.evaluate(async () => {
    const texts = [8, 8, 4].map((megabytes) => btoa("x".repeat(megabytes * 2 ** 20)));
    const pause = () => new Promise((done) => setTimeout(done, 500));
    await pause();
    const tasks: number[] = [0];
    new PerformanceObserver((found) => {
      tasks.push(...found.getEntries().map(({ duration }) => duration));
    }).observe({ type: "longtask" });
    const ask = halvex.state as (padding: string) => Promise<unknown>;
    for (const text of texts) await ask(text);
    await pause();
    return Math.max(...tasks);
  });
  await stopShells();
  return { "the page's longest task, ms (0 when none is over 50)": longest };
}

export const cases = [
  { name: "start to first paint", run: starts },
  { name: "a file of 20 MB on its way to the shell", run: file },
  { name: "host call of 1 KB, there and back", run: calls },
];
