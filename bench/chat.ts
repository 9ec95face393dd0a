import { readFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join } from "node:path";
import { gzipSync } from "node:zlib";
import { type Browser, type CDPSession, chromium, type Page } from "playwright-core";
import { build } from "vite";
import { inside, type Side } from "./chat/inside.ts";
import { conversation, lastWords, reply } from "./chat/texts.ts";
import { dropped, longestTask, trace } from "./trace/trace.ts";

// BENCH_ADDRESS measures another page that offers the same `window.bench`.

type Figures = Record<string, number>;
type Tab = { page: Page; cdp: CDPSession };

const lengths = [200, 1000, 3000];
const folder = ".build/bench/chat";
const types: Record<string, string> = { ".js": "text/javascript", ".css": "text/css", ".html": "text/html" };

const middle = (list: number[]): number => list.toSorted((one, other) => one - other)[list.length >> 1]!;

let server: Promise<Server> | undefined;
let browser: Browser | undefined;

async function serve(): Promise<Server> {
  await build({
    root: "bench/chat",
    base: "./",
    logLevel: "error",
    build: { outDir: join(process.cwd(), folder), emptyOutDir: true, target: "chrome120" },
  });
  const serving = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? "/", "http://localhost");
    const file = pathname === "/" ? "/index.html" : pathname;
    try {
      const body = readFileSync(join(folder, file));
      response
        .writeHead(200, { "content-type": types[extname(file)] ?? "application/octet-stream" })
        .end(body);
    } catch {
      response.writeHead(404).end();
    }
  });
  await new Promise<void>((done) => serving.listen(0, "127.0.0.1", done));
  return serving.unref();
}

async function open(): Promise<Tab> {
  server ??= serve();
  const { port } = (await server).address() as AddressInfo;
  browser ??= await chromium.launch({
    executablePath: process.env.HALVEX_BROWSER,
    // The second as the shell starts it.
    args: ["--no-sandbox", "--disable-features=NavigationPredictor"],
    ignoreDefaultArgs: ["--hide-scrollbars"],
  });
  const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  await page.addInitScript(inside);
  await page.goto(process.env.BENCH_ADDRESS ?? `http://127.0.0.1:${port}/`);
  await page.waitForFunction(() => "bench" in globalThis);
  const cdp = await page.context().newCDPSession(page);
  await cdp.send("Performance.enable", { timeDomain: "threadTicks" });
  return { page, cdp };
}

/** Work of the page's main thread while `act` runs, in milliseconds. */
async function work(cdp: CDPSession, act: () => Promise<unknown>): Promise<number> {
  const busy = async () => {
    const { metrics } = await cdp.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
  };
  const before = await busy();
  await act();
  return (await busy()) - before;
}

/** Until the page has nothing left to do. */
async function rest({ page, cdp }: Tab): Promise<void> {
  for (let tries = 0; tries < 40; tries++) {
    if ((await work(cdp, () => page.waitForTimeout(250))) < 25) return;
  }
}

async function mount(tab: Tab, side: Side, count: number): Promise<number> {
  const time = await tab.page.evaluate(([side, messages, words]) => measure.open(side, messages, words), [
    side,
    conversation(count),
    lastWords,
  ] as const);
  await rest(tab);
  return time;
}

type Measure = (tab: Tab, side: Side, count: number) => Promise<number>;

/** Our figures at each length, and how many times the floor of 200 plain texts they are. */
async function compared(measured: Measure, most: number): Promise<Figures> {
  const figures: Figures = {};
  const on = async (side: Side, count: number) => {
    const tab = await open();
    const figure = await measured(tab, side, count);
    await tab.page.close();
    return figure;
  };
  for (const count of lengths) {
    const floor = await on("floor", 200);
    const ours = await on("bench", count);
    figures[`${count} messages, ms`] = ours;
    figures[`${count} messages, times the floor (at most ${most})`] = ours / floor;
  }
  return figures;
}

const opening: Measure = async (tab, side, count) => {
  const times: number[] = [];
  for (let run = 0; run < 7; run++) times.push(await mount(tab, side, count));
  return middle(times);
};

const delta =
  (behind: number): Measure =>
  async (tab, side, count) => {
    const { page, cdp } = tab;
    const stream = (text: string) =>
      page.evaluate(([side, text]) => measure.stream(side, text), [side, text] as const);
    await mount(tab, side, count);
    await page.evaluate(([side, text]) => globalThis[side].stream(text), [side, reply(1, behind)] as const);
    await stream("机票比周五便宜三成");
    await rest(tab);
    await page.evaluate(() => measure.long.splice(0));
    const text = reply(2, 1200);
    const spent = await work(cdp, () => stream(text));
    const long = await page.evaluate(() => measure.long);
    if (side === "bench" && long.length > 0)
      console.log(`  ${count} messages: tasks of ${long.join(", ")} ms`);
    return (spent * 6) / text.length;
  };

const key =
  (streamed: string): Measure =>
  async (tab, side, count) => {
    await mount(tab, side, count);
    const type = (times: number) =>
      tab.page.evaluate(([side, times, streamed]) => measure.type(side, times, streamed), [
        side,
        times,
        streamed,
      ] as const);
    await type(20);
    return middle(await type(150));
  };

/** Main-thread work for each key of a person who writes as soon as the chat is there. */
async function firstKeys(): Promise<Figures> {
  const figures: Figures = {};
  for (const count of [200, 3000]) {
    const { page, cdp } = await open();
    await page.evaluate(([messages, words]) => measure.open("bench", messages, words), [
      conversation(count),
      lastWords,
    ] as const);
    await page.evaluate(() => bench.type("字"));
    const times: number[] = [];
    for (let key = 0; key < 60; key++) {
      times.push(
        await work(cdp, async () => {
          await page.keyboard.press("a");
          await page.waitForTimeout(60);
        }),
      );
    }
    times.sort((one, other) => one - other);
    figures[`${count} messages, ms`] = times[30]!;
    figures[`${count} messages, 95th percentile, ms`] = times[57]!;
    await page.close();
  }
  figures["long / short (about 1)"] = figures["3000 messages, ms"]! / figures["200 messages, ms"]!;
  return figures;
}

/** The most that the page does in one go when a reply of 20,000 characters is whole. */
async function ending(): Promise<Figures> {
  const figures: Figures = {};
  for (const count of [200, 3000]) {
    const tab = await open();
    const { page, cdp } = tab;
    await mount(tab, "bench", count);
    await page.evaluate((text) => bench.stream(text), reply(1, 20_000));
    await rest(tab);
    figures[`${count} messages, ms (under 50)`] = await longestTask(cdp, async () => {
      await page.evaluate(() => bench.end());
      await rest(tab);
    });
    await page.close();
  }
  return figures;
}

/** Drags the scrollbar from the end to the start, and looks at every frame that was due. */
async function drag(count: number, atOnce = false): Promise<{ dropped: number; empty: number }> {
  const tab = await open();
  const { page, cdp } = tab;
  if (atOnce) await page.evaluate((messages) => bench.mount(messages), conversation(count));
  else await mount(tab, "bench", count);
  const { x, from, to } = await page.evaluate(() => measure.scrollbar());
  const steps = 90;
  const events = await trace(
    cdp,
    ["cc", "benchmark", "disabled-by-default-devtools.screenshot"],
    async () => {
      await page.mouse.move(x, from);
      await page.mouse.down();
      const began = performance.now();
      for (let step = 1; step <= steps; step++) {
        const y = from + ((to - from) * step) / steps;
        await cdp.send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y, button: "left", buttons: 1 });
        await new Promise((done) => setTimeout(done, began + (step * 1000) / 60 - performance.now()));
      }
      await page.mouse.up();
    },
  );
  await page.close();

  const pictures = events.flatMap(({ name, args }) =>
    name === "Screenshot" && args?.snapshot ? [args.snapshot.length] : [],
  );
  // A picture without text is far smaller than the others.
  const full = middle(pictures);
  return {
    dropped: dropped(events),
    empty: (100 * pictures.filter((size) => size < full / 3).length) / pictures.length,
  };
}

async function dragging(): Promise<Figures> {
  const figures: Figures = {};
  for (const count of lengths) {
    const { dropped, empty } = await drag(count);
    figures[`${count} messages, % of frames dropped (under 10)`] = dropped;
    figures[`${count} messages, % of frames without text (under 2)`] = empty;
  }
  const { empty } = await drag(3000, true);
  figures["3000 messages, just opened, % of frames without text (under 2)"] = empty;
  return figures;
}

/** What the largest page of the browser holds once everything is drawn, from Linux's own record of it. */
async function memory(): Promise<Figures> {
  const figures: Figures = {};
  for (const count of [200, 3000]) {
    const tab = await open();
    await mount(tab, "bench", count);
    await tab.cdp.send("HeapProfiler.collectGarbage");
    const { processInfo } = await (await browser!.newBrowserCDPSession()).send("SystemInfo.getProcessInfo");
    const held = processInfo
      .filter(({ type }) => type === "renderer")
      .map(({ id }) => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, "utf8"))?.[1]));
    figures[`${count} messages, MB${count === 3000 ? " (under 400)" : ""}`] = Math.max(...held) / 1024;
    await tab.page.close();
  }
  return figures;
}

/** What a page loads before anything asks for more, in kilobytes. */
function scriptsOf(pages: string, name: string): number {
  const html = readFileSync(join(pages, name), "utf8");
  const files = [...html.matchAll(/(?:src|href)="([^"]+\.js)"/g)].map(([, file]) => file!);
  return files.reduce((sum, file) => sum + gzipSync(readFileSync(join(pages, file))).length, 0) / 1024;
}

async function size(): Promise<Figures> {
  server ??= serve();
  await server;
  return {
    "this page, KB gzipped (under 200)": scriptsOf(folder, "index.html"),
    "the window, KB gzipped": scriptsOf(".build/pages", "index.html"),
  };
}

export const cases = [
  { name: "script", run: size },
  { name: "open, to the first frame with the last message in view", run: () => compared(opening, 2) },
  { name: "a streamed delta, main thread", run: () => compared(delta(100), 1.2) },
  { name: "a streamed delta behind 20,000 characters", run: () => compared(delta(20_000), 1.2) },
  { name: "a reply of 20,000 characters ends, longest task", run: ending },
  { name: "a key, to the end of its frame", run: () => compared(key(""), 1) },
  { name: "a key in a chat that was just opened, main thread", run: firstKeys },
  { name: "a key while a reply streams", run: () => compared(key("机票比周五便宜三成"), 1) },
  { name: "memory with a chat open", run: memory },
  { name: "dragging the scrollbar from end to start", run: dragging },
];
