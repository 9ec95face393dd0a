import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type BrowserContext, chromium, devices } from "playwright-core";
import { build } from "vite";
import { startServer } from "../dev/server/server.ts";
import {
  built,
  compared,
  delta,
  type Figures,
  key,
  middle,
  mount,
  opener,
  rest,
  scriptsOf,
  served,
} from "./chat/measures.ts";
import { reply } from "./chat/texts.ts";
import { longestTask } from "./trace/trace.ts";

const screen = devices["iPhone 15"]!;
/** So many times slower than this computer a phone may be. */
const slow = 4;
const runs = 9;

let building: Promise<string> | undefined;
/** The page as the phone application shows it: plain files. */
const application = () => {
  const outDir = join(process.cwd(), ".build/bench/application");
  building ??= build({ root: "phone", logLevel: "silent", build: { outDir, emptyOutDir: true } }).then(
    () => outDir,
  );
  return building;
};

/** Joins as a person does, and talks with two Bots. */
async function talk(phone: BrowserContext, address: string, code: string): Promise<void> {
  const page = await phone.newPage();
  await page.goto(address);
  await page.getByRole("button", { name: "输入地址或连接码" }).tap();
  await page.getByPlaceholder("云电脑的地址，或者连接码").fill(code);
  await page.getByRole("button", { name: "继续" }).tap();
  for (const name of ["小满", "阿衡"]) {
    await page.getByRole("button", { name }).first().tap();
    await page.getByRole("textbox", { name }).fill("你好");
    await page.getByRole("button", { name: "发送" }).tap();
    await page.getByRole("button", { name: "停下" }).waitFor();
    await page.getByRole("button", { name: "发送" }).waitFor();
    await page.getByRole("button", { name: /^返回/ }).tap();
  }
  // What it keeps is written a moment later.
  await page.waitForTimeout(3000);
  await page.close();
}

/** Makes the chats that the phone has kept so many, each as long as the one that it copies. */
async function crowd(phone: BrowserContext, address: string, count: number): Promise<void> {
  const page = await phone.newPage();
  // No page of the phone's may write meanwhile.
  await page.route(address, (route) => route.fulfill({ contentType: "text/html", body: "" }));
  await page.goto(address);
  await page.evaluate(async (count) => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((done) => {
        request.onsuccess = () => done(request.result);
      });
    const kept = (await answer(indexedDB.open("halvex")))
      .transaction("kept", "readwrite")
      .objectStore("kept");
    const { bots, lines, ...rest } = JSON.parse(await answer(kept.get("halvex.snapshot")));
    const all = Array.from({ length: count }, (_, place) => {
      const bot = bots[place % bots.length];
      return place < bots.length ? bot : { ...bot, id: `copy-${place}`, lines: lines[bot.id] };
    });
    const copied = all.flatMap(({ id, lines }) => (lines ? [[id, lines]] : []));
    const snapshot = { ...rest, bots: all, lines: { ...lines, ...Object.fromEntries(copied) } };
    await answer(kept.put(JSON.stringify(snapshot), "halvex.snapshot"));
  }, count);
  await page.close();
}

/** From the start of the page to its first paint, and how many chats that shows. */
async function painted(phone: BrowserContext, address: string, rate = 1) {
  const page = await phone.newPage();
  await (await phone.newCDPSession(page)).send("Emulation.setCPUThrottlingRate", { rate });
  await page.addInitScript(() => {
    new PerformanceObserver((list) => {
      if (list.getEntriesByName("first-contentful-paint").length > 0)
        Object.assign(globalThis, { chats: document.querySelectorAll("nav time").length });
    }).observe({ type: "paint" });
  });
  await page.goto(address);
  // Until it is over, the browser has nothing else to do in the page.
  await new Promise((done) => setTimeout(done, 500 * rate));
  await page.waitForFunction(() => "chats" in globalThis);
  const paint = await page.evaluate(() => ({
    time: performance.getEntriesByName("first-contentful-paint")[0]!.startTime,
    chats: (globalThis as unknown as { chats: number }).chats,
  }));
  await page.close();
  return paint;
}

async function opening(): Promise<Figures> {
  const address = `${await served(await application())}?web`;
  const gateway = await startServer();
  const profile = mkdtempSync(join(tmpdir(), "halvex-phone-"));
  const phone = await chromium.launchPersistentContext(profile, {
    ...screen,
    executablePath: process.env.HALVEX_BROWSER,
    args: ["--no-sandbox"],
  });
  const figures: Figures = {};
  const measure = async (name: string) => {
    for (const rate of [1, slow]) {
      const times: number[] = [];
      for (let run = 0; run < runs; run++) {
        const { time, chats } = await painted(phone, address, rate);
        if (chats === 0) throw new Error("something else was painted before the chats");
        times.push(time);
      }
      figures[`${name}, ${rate === 1 ? "ms (under 300)" : `${rate} times slower, ms`}`] = middle(times);
    }
  };
  try {
    await talk(phone, address, gateway.switches.code());
    const floor: number[] = [];
    for (let run = 0; run < runs; run++) floor.push((await painted(phone, "data:text/html,Halvex Bot")).time);
    figures["a page of two words, ms"] = middle(floor);
    await measure("with its gateway");
    await gateway.stop();
    await measure("without any network");
    await crowd(phone, address, 105);
    await measure("with 105 chats");
  } finally {
    await phone.close();
    rmSync(profile, { recursive: true });
  }
  return figures;
}

let pages: Promise<string> | undefined;
const open = opener(
  () => {
    pages ??= built("phone").then(served);
    return pages;
  },
  screen,
  slow,
);

/** The most that the page does in one go while words stream in. */
async function streaming(): Promise<Figures> {
  const tab = await open();
  const { page, cdp } = tab;
  await mount(tab, "bench", 3000);
  await page.evaluate((text) => bench.stream(text), reply(1, 100));
  await rest(tab);
  const longest = await longestTask(cdp, () =>
    page.evaluate((text) => measure.stream("bench", text), reply(2, 1200)),
  );
  await page.close();
  return { [`3000 messages, ms (under ${50 * slow})`]: longest };
}

export const cases = [
  {
    name: "the first screen's script",
    run: async () => ({ "KB gzipped (under 250)": scriptsOf(await application()) }),
  },
  { name: "start to the first paint of a joined phone's chats", run: opening },
  { name: `a streamed delta, ${slow} times slower, main thread`, run: () => compared(open, delta(100), 1.2) },
  { name: `a streamed delta, ${slow} times slower, longest task`, run: streaming },
  { name: `a key, ${slow} times slower, to the end of its frame`, run: () => compared(open, key(""), 1) },
];
