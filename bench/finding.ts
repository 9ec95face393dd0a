/*
 * Fills a built sidebar page with 100 Bots of 100 messages each and times what small changes and
 * search keys cost there. `crowd` writes the HTML, builds and serves it, puts the crowd into the
 * page's store and closes everything after the measure, so each case has its own page.
 * `sidebarWork` times store changes by the clock from inside the page, while `paletteKeys` reads
 * the browser's counters around each key from outside.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { build, preview } from "vite";
import type {} from "../test/fixtures/sidebar.tsx";

const folder = join(process.cwd(), ".build/bench/finding");

/** The sidebar and the palette, built as people run them, with 100 Bots and 100 messages in each chat. */
async function crowd<T>(measure: (page: Page) => Promise<T>): Promise<T> {
  mkdirSync(folder, { recursive: true });
  const script = "../../../test/fixtures/sidebar.tsx";
  writeFileSync(
    join(folder, "index.html"),
    `<!doctype html><div id="root"></div><script type="module" src="${script}"></script>`,
  );
  const shared = { root: folder, configFile: false, logLevel: "error" } as const;
  await build({ ...shared, build: { target: "chrome123", chunkSizeWarningLimit: 9999 } });
  const server = await preview({ ...shared, preview: { host: "127.0.0.1", port: 0 } });
  const browser = await chromium.launch({
    executablePath: process.env.HALVEX_BROWSER,
    args: ["--no-sandbox"],
  });
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
    await page.goto(server.resolvedUrls!.local[0]!);
    await page.waitForFunction(() => globalThis.sidebar?.store.snapshot().listed);
    await page.evaluate(() => {
      const words = "周会 报表 日程 **重要** 竞品 Price 邮件 [链接](https://a.b/c) 上线 测试 设计 评审".split(
        " ",
      );
      // Picks from the twelve words by a fixed rule, so each run sees the same texts: with `from`
      // 1 the indexes begin 7, 8, 11, 4.
      const text = (from: number) =>
        Array.from({ length: 60 }, (_, index) => words[(from * 7 + index * index) % words.length]).join("，");
      const look = { shape: "hex", color: "mint" } as const;
      const bots = Array.from({ length: 100 }, (_, index) => ({
        id: `b${index}`,
        name: `助理 ${index}`,
        look,
      }));
      const lines = Object.fromEntries(
        bots.map(({ id }, chat) => [
          id,
          Array.from({ length: 100 }, (_, index) => ({
            id: `${index}`,
            role: "bot" as const,
            text: text(chat * 100 + index),
            files: [],
            at: 1.7e12 + index,
          })),
        ]),
      );
      const { store } = sidebar;
      store.patch({ bots, lines, defaultId: "b0", selection: "b0" });
    });
    await page.waitForTimeout(500);
    return await measure(page);
  } finally {
    await browser.close();
    await server.close();
  }
}

const sidebarWork = () =>
  crowd((page) =>
    page.evaluate(async () => {
      const { store } = sidebar;
      // Each change is followed by a turn of the microtask queue, so updates queued there are
      // counted, while no frame can come in between. 100 changes in 50 ms give 0.5.
      const time = async (times: number, change: (index: number) => void) => {
        const began = performance.now();
        for (let index = 0; index < times; index++) {
          change(index);
          await Promise.resolve();
        }
        return (performance.now() - began) / times;
      };
      const turn = { steps: [], startedAt: Date.now(), typedAt: Date.now(), seed: 0 };
      // Both changes touch chats other than the selected `b0`: one replaces the lines of `b5` by a
      // single new one, the other the live text of `b7`.
      return {
        "a new line in one chat, ms": await time(100, (index) =>
          store.patch(({ lines }) => ({
            lines: { ...lines, b5: [{ id: "n", role: "bot", text: `${index}`, files: [] }] },
          })),
        ),
        "a streamed word, ms": await time(1000, (index) =>
          store.patch({ live: { "agent:b7:main": { ...turn, text: `${index}` } } }),
        ),
      };
    }),
  );

const paletteKeys = () =>
  crowd(async (page) => {
    await page.evaluate(() => {
      const { store } = sidebar;
      store.patch({ link: { ...store.snapshot().link, phase: "offline" } });
    });
    await page.getByRole("button", { name: "搜索" }).first().click();
    await page.waitForTimeout(1500);
    const input = await page.context().newCDPSession(page);
    await input.send("Performance.enable");
    // These counters only grow and are in seconds. `busy` adds the three up in milliseconds, and
    // the difference around a key is its cost; painting is not among them.
    const parts = new Set(["ScriptDuration", "RecalcStyleDuration", "LayoutDuration"]);
    const busy = async () => {
      const { metrics } = await input.send("Performance.getMetrics");
      return metrics.reduce((sum, { name, value }) => (parts.has(name) ? sum + value * 1000 : sum), 0);
    };
    const times: number[] = [];
    // From an empty field this goes p, pr, pri, back to empty, a, empty, 链, 链接, so the query
    // shrinks as well as grows.
    for (const key of ["p", "r", "i", "Backspace", "Backspace", "Backspace", "a", "Backspace", "链", "接"]) {
      const before = await busy();
      // `insertText` also takes characters that no key stands for; Backspace has to be a real
      // press.
      if (key.length === 1) await page.keyboard.insertText(key);
      else await page.keyboard.press(key);
      await page.waitForTimeout(100);
      times.push((await busy()) - before);
    }
    times.sort((a, b) => a - b);
    // Of ten sorted samples, index 5 is the upper of the two middle ones.
    return { "script, styles and layout for a key, median, ms": times[5]!, "most, ms": times.at(-1)! };
  });

export const cases = [
  { name: "the sidebar with 100 Bots", run: sidebarWork },
  { name: "the palette over 100 Bots and 10,000 messages, offline", run: paletteKeys },
];
