/*
 * Builds and serves a page, opens tabs on it and times what happens there. `opener` readies each
 * tab: the functions of `inside` go in before the page's scripts, then the page's own `bench` is
 * awaited. `work` compares a running counter of main-thread time before and after an act, `rest`
 * repeats it until the page is quiet, and `mount`, `delta` and `key` build on these. `compared`
 * runs such a measure for both sides and sets ours against the floor.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { type BrowserContextOptions, type CDPSession, chromium, type Page } from "playwright-core";
import { build, preview } from "vite";
import { inside, type Side } from "./inside.ts";
import { conversation, lastWords, reply } from "./texts.ts";

export type Figures = Record<string, number>;
export type Tab = { page: Page; cdp: CDPSession };
export type Open = () => Promise<Tab>;

export const lengths = [200, 1000, 3000];

/**
 * Sorts a copy, so the caller's list keeps its order. An even length gives the upper of the two
 * middle values: index 2 of four.
 */
export const middle = (list: number[]): number =>
  list.toSorted((one, other) => one - other)[list.length >> 1]!;

/** Builds the page in that folder of the benchmarks, and answers where its files are. */
export async function built(name: string): Promise<string> {
  const outDir = join(process.cwd(), ".build/bench", name);
  // The relative base lets `scriptsOf` join the links in the HTML to this folder. The output lies
  // outside the root, where Vite empties it only when told to.
  await build({
    root: `bench/${name}`,
    base: "./",
    logLevel: "error",
    build: { outDir, emptyOutDir: true, target: "chrome123", chunkSizeWarningLimit: 9999 },
  });
  return outDir;
}

/** Serves a built page as plain files. */
export async function served(outDir: string): Promise<string> {
  const server = await preview({
    configFile: false,
    logLevel: "error",
    build: { outDir },
    preview: { host: "127.0.0.1", port: 0 },
  });
  return server.resolvedUrls!.local[0]!;
}

/** Opens a page that offers `window.bench`, each time anew, on a processor that is so many times slower. */
export function opener(address: () => Promise<string>, screen: BrowserContextOptions, slow = 1): Open {
  let starting: ReturnType<typeof chromium.launch> | undefined;
  return async () => {
    starting ??= chromium.launch({
      executablePath: process.env.HALVEX_BROWSER,
      // The second as the shell starts it.
      args: ["--no-sandbox", "--disable-features=NavigationPredictor"],
      ignoreDefaultArgs: ["--hide-scrollbars"],
    });
    const page = await (await starting).newPage(screen);
    await page.addInitScript(inside);
    await page.goto(await address());
    await page.waitForFunction(() => "bench" in globalThis);
    const cdp = await page.context().newCDPSession(page);
    // `threadTicks` counts the thread's processor time, so time in which other programs held the
    // processor stays out.
    await cdp.send("Performance.enable", { timeDomain: "threadTicks" });
    if (slow > 1) await cdp.send("Emulation.setCPUThrottlingRate", { rate: slow });
    return { page, cdp };
  };
}

/** Work of the page's main thread while `act` runs, in milliseconds. */
export async function work(cdp: CDPSession, act: () => Promise<unknown>): Promise<number> {
  const busy = async () => {
    const { metrics } = await cdp.send("Performance.getMetrics");
    // The counter is in seconds and only grows: 1.25 before and 1.31 after come to 60 ms of work.
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
  };
  const before = await busy();
  await act();
  return (await busy()) - before;
}

/** Until the page has nothing left to do. */
export async function rest({ page, cdp }: Tab): Promise<void> {
  // Quiet means under 25 ms of work within 250 ms. After 40 tries, about ten seconds, it returns
  // all the same, without an error.
  for (let tries = 0; tries < 40; tries++) {
    if ((await work(cdp, () => page.waitForTimeout(250))) < 25) return;
  }
}

export async function mount(tab: Tab, side: Side, count: number): Promise<number> {
  const time = await tab.page.evaluate(([side, messages, words]) => measure.open(side, messages, words), [
    side,
    conversation(count),
    lastWords,
  ] as const);
  await rest(tab);
  return time;
}

export type Measure = (tab: Tab, side: Side, count: number) => Promise<number>;

/** Our figures at each length, and how many times the floor of 200 plain texts they are. */
export async function compared(open: Open, measured: Measure, most: number): Promise<Figures> {
  const figures: Figures = {};
  const on = async (side: Side, count: number) => {
    const tab = await open();
    const figure = await measured(tab, side, count);
    await tab.page.close();
    return figure;
  };
  for (const count of lengths) {
    // The floor is measured again beside each length, so a machine that slows down weighs on both.
    // Its own count stays at 200, so 12 ms against 8 ms is 1.5 times at any length.
    const floor = await on("floor", 200);
    const ours = await on("bench", count);
    figures[`${count} messages, ms`] = ours;
    figures[`${count} messages, times the floor (at most ${most})`] = ours / floor;
  }
  return figures;
}

export const delta =
  (behind: number): Measure =>
  async (tab, side, count) => {
    const { page, cdp } = tab;
    const stream = (text: string) =>
      page.evaluate(([side, text]) => measure.stream(side, text), [side, text] as const);
    await mount(tab, side, count);
    await page.evaluate(([side, text]) => globalThis[side].stream(text), [side, reply(1, behind)] as const);
    await stream("机票比周五便宜三成");
    await rest(tab);
    // Empties the array in place, since the observer in the page goes on pushing into this same
    // one.
    await page.evaluate(() => measure.long.splice(0));
    const text = reply(2, 1200);
    const spent = await work(cdp, () => stream(text));
    const long = await page.evaluate(() => measure.long);
    if (side === "bench" && long.length > 0)
      console.log(`  ${count} messages: tasks of ${long.join(", ")} ms`);
    // Work for one delta of six characters: 300 ms for a text of 1200 come to 1.5 ms. `reply` may
    // run past the length asked for, hence the real one.
    return (spent * 6) / text.length;
  };

export const key =
  (streamed: string): Measure =>
  async (tab, side, count) => {
    await mount(tab, side, count);
    const type = (times: number) =>
      tab.page.evaluate(([side, times, streamed]) => measure.type(side, times, streamed), [
        side,
        times,
        streamed,
      ] as const);
    // The results of the first twenty keys are thrown away, so code that has yet to warm up stays
    // out of the median.
    await type(20);
    return middle(await type(150));
  };

/** What a page loads before anything asks for more, in kilobytes. */
export function scriptsOf(pages: string, name = "index.html"): number {
  const html = readFileSync(join(pages, name), "utf8");
  // Matches preloaded modules by `href` as well as scripts by `src`; each file is compressed on
  // its own.
  const files = [...html.matchAll(/(?:src|href)="([^"]+\.js)"/g)].map(([, file]) => file!);
  return files.reduce((sum, file) => sum + gzipSync(readFileSync(join(pages, file))).length, 0) / 1024;
}
