/*
 * Runs a chat page in a browser and turns what it does into labelled numbers for opening,
 * streaming, typing, dragging, memory and script size. The build and the server are kept as
 * promises, started by the first case that needs them and shared by the rest. Cases that go
 * through `compared` run one `Measure` on the page's own chat and on the plain floor. The others
 * open their own tabs, bring the chat to the state they need, measure and close the tab.
 */
import { readFileSync } from "node:fs";
import {
  built,
  compared,
  delta,
  type Figures,
  key,
  lengths,
  type Measure,
  middle,
  mount,
  opener,
  rest,
  scriptsOf,
  served,
  type Tab,
  work,
} from "./chat/measures.ts";
import { conversation, lastWords, reply } from "./chat/texts.ts";
import { dropped, longestTask, trace } from "./trace/trace.ts";

// BENCH_ADDRESS measures another page that offers the same `window.bench`.

let pages: Promise<string> | undefined;
/**
 * Keeps the promise rather than the path, so callers that overlap wait for one build instead of
 * emptying each other's output folder. A build that fails stays failed for later callers.
 */
const folder = () => {
  pages ??= built("chat");
  return pages;
};
let address: Promise<string> | undefined;
const serve = () => {
  address ??= folder().then(served);
  return address;
};
const screen = { viewport: { width: 1000, height: 800 } };
const open = opener(async () => process.env.BENCH_ADDRESS ?? serve(), screen);
/**
 * The room comes from the page built here even when BENCH_ADDRESS is set, as it is this page's
 * script that reads `room` from the query.
 */
const openRoom = opener(async () => `${await serve()}?room`, screen);

const opening: Measure = async (tab, side, count) => {
  const times: number[] = [];
  for (let run = 0; run < 7; run++) times.push(await mount(tab, side, count));
  return middle(times);
};

/** Main-thread work for what a person writes, with keys or without, in a chat at rest or as soon as it is there. */
const writing =
  (write: (tab: Tab) => Promise<unknown>, settled: boolean): Measure =>
  async (tab, side, count) => {
    const messages = conversation(count);
    // `mount` waits for the page to go quiet. The other branch goes on at the first frame that
    // shows the last words, so work left over from opening falls into the samples.
    if (settled) await mount(tab, side, count);
    else
      await tab.page.evaluate(([side, messages, words]) => measure.open(side, messages, words), [
        side,
        messages,
        lastWords,
      ] as const);
    // This first character gives the field the focus before anything is timed; `press` and
    // `insert` send their input to whatever has it.
    await tab.page.evaluate((side) => globalThis[side].type("字"), side);
    const times: number[] = [];
    for (let letter = 0; letter < 60; letter++) {
      times.push(
        await work(tab.cdp, async () => {
          await write(tab);
          // The wait belongs inside `work`, as rendering can come after the key call has returned.
          // Idle time adds nothing, since only the main thread's tasks are counted.
          await tab.page.waitForTimeout(60);
        }),
      );
    }
    return middle(times);
  };
const press = ({ page }: Tab) => page.keyboard.press("a");
const insert = ({ cdp }: Tab) => cdp.send("Input.insertText", { text: "字" });

/** What the page does in the seconds after a chat was opened, and the most of it in one go. */
async function firstSeconds(): Promise<Figures> {
  const figures: Figures = {};
  for (const count of [200, 3000]) {
    const tab = await open();
    // `mount` would wait until the page is quiet and so use up the very work that is to be counted
    // here.
    await tab.page.evaluate(([messages, words]) => measure.open("bench", messages, words), [
      conversation(count),
      lastWords,
    ] as const);
    let longest = 0;
    const spent = await work(tab.cdp, async () => {
      longest = await longestTask(tab.cdp, () => tab.page.waitForTimeout(4000));
    });
    figures[`${count} messages, ms${count === 3000 ? " (under 200)" : ""}`] = spent;
    figures[`${count} messages, longest task, ms (under 16)`] = longest;
    await tab.page.close();
  }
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
    // Without this pause, drawing the streamed text would run into the trace of the ending.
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
        // With `from` at 760 and `to` at 20, step 45 of 90 gives 760 − 740 × 45 / 90 = 390.
        const y = from + ((to - from) * step) / steps;
        await cdp.send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y, button: "left", buttons: 1 });
        // Each step is due at a fixed time after `began`, so a slow one does not push back those
        // after it: step 90 is due at 1500 ms. A step that is already late waits next to nothing.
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
  // With 80 pictures and a median length of 30,000, those below 10,000 count as empty; two of them
  // give 2.5 %. This holds while at least half of the pictures show text, as the median is then a
  // full one.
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
    // Process details are offered to a session with the browser as a whole, not to one with a
    // page.
    const { processInfo } = await (await tab.page.context().browser()!.newBrowserCDPSession()).send(
      "SystemInfo.getProcessInfo",
    );
    // VmRSS is given in kB, so 153,600 becomes 150 MB below. Other renderers may be running, hence
    // the largest.
    const held = processInfo
      .filter(({ type }) => type === "renderer")
      .map(({ id }) => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, "utf8"))?.[1]));
    figures[`${count} messages, MB${count === 3000 ? " (under 200)" : ""}`] = Math.max(...held) / 1024;
    await tab.page.close();
  }
  return figures;
}

/** A room of three beside a chat of the same length. */
async function rooms(): Promise<Figures> {
  const figures: Figures = {};
  for (const count of [200, 3000])
    for (const [name, begin] of Object.entries({ chat: open, room: openRoom })) {
      const tab = await begin();
      figures[`${count} messages, ${name}, open, ms`] = await opening(tab, "bench", count);
      const scrolling = () =>
        tab.page.evaluate(async () => {
          const list = document.querySelector("[role=log]")!;
          // One step for each frame: `requestAnimationFrame` gets the promise's resolve as its
          // callback. Sixty steps of 600 pixels are 36,000 at most, as the list stops at its
          // start.
          for (let step = 0; step < 60; step++) {
            list.scrollBy(0, -600);
            await new Promise(requestAnimationFrame);
          }
        });
      figures[`${count} messages, ${name}, 60 screens up, ms`] = await work(tab.cdp, scrolling);
      await tab.page.close();
    }
  return figures;
}

async function size(): Promise<Figures> {
  return {
    "this page, KB gzipped (under 200)": scriptsOf(await folder()),
    "the window, KB gzipped": scriptsOf(".build/pages"),
  };
}

/**
 * Nothing starts until a `run` is called. The last number given to `compared` is used in the label
 * alone.
 */
export const cases = [
  { name: "script", run: size },
  { name: "a room and a chat", run: rooms },
  { name: "open, to the first frame with the last message in view", run: () => compared(open, opening, 2) },
  { name: "a streamed delta, main thread", run: () => compared(open, delta(100), 1.2) },
  { name: "a streamed delta behind 20,000 characters", run: () => compared(open, delta(20_000), 1.2) },
  { name: "a reply of 20,000 characters ends, longest task", run: ending },
  { name: "a key, to the end of its frame", run: () => compared(open, key(""), 1) },
  { name: "a real key, main thread", run: () => compared(open, writing(press, true), 1.3) },
  {
    name: "a real key in a chat that was just opened, main thread",
    run: () => compared(open, writing(press, false), 1.3),
  },
  {
    name: "text without keys in a chat that was just opened, main thread",
    run: () => compared(open, writing(insert, false), 1.3),
  },
  { name: "the first seconds with a chat", run: firstSeconds },
  { name: "a key while a reply streams", run: () => compared(open, key("机票比周五便宜三成"), 1) },
  { name: "memory with a chat open", run: memory },
  { name: "dragging the scrollbar from end to start", run: dragging },
];
