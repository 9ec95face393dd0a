/*
 * Times keys and a long paste in the composer page, built by Vite and served by a small local
 * server. `inPage` builds, serves and opens the page, hands it to the work it is given and closes
 * browser and server afterwards, so `keys` and `paste` each start afresh. `keys` types into every
 * draft twice, in the composer and in a plain textarea, which shows how much of the time the
 * browser needs by itself.
 */
import { readFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { build } from "vite";
import type {} from "../src/renderer/ui/composer/specimen.tsx";

const folder = join(process.cwd(), ".build/bench/composer");
const types: Record<string, string> = { ".html": "text/html", ".js": "text/javascript", ".css": "text/css" };

const middle = (list: number[]) => list.toSorted((a, b) => a - b)[list.length >> 1]!;

const drafts = {
  "10 characters": "周三出发可以吗，好的",
  "100,000 characters in 2,000 lines": Array.from({ length: 2000 }, () =>
    "周三出发可以吗，好的".repeat(5),
  ).join("\n"),
  "100,000 characters in one line": "周三出发可以吗，好的".repeat(10_000),
};

/** The composer's own page as it is built for people, in a browser that draws as often as it can. */
async function inPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
  const input = "src/renderer/composer.html";
  await build({ logLevel: "error", build: { outDir: folder, rolldownOptions: { input } } });
  const server = createServer(async ({ url = "/" }, response) => {
    // A file that cannot be read gives undefined and thus a 404; an empty one is still a Buffer
    // and gives 200.
    const body = await readFile(join(folder, url)).catch(() => undefined);
    response.writeHead(body ? 200 : 404, { "content-type": types[extname(url)] ?? "text/plain" }).end(body);
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const browser = await chromium.launch({
    executablePath: process.env.HALVEX_BROWSER,
    args: ["--no-sandbox", "--disable-frame-rate-limit", "--disable-gpu-vsync"],
  });
  try {
    const page = await browser.newPage({ viewport: { width: 900, height: 700 } });
    await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/composer.html`);
    await page.getByRole("textbox").waitFor();
    // Without `await` the browser would be closed while the work is still running.
    return await work(page);
  } finally {
    await browser.close();
    server.close();
  }
}

/** From a key to the end of the frame that shows it, where the focus is. */
async function key(page: Page): Promise<number> {
  // A handle leaves the array in the page, where the listener goes on filling it; a plain
  // `evaluate` would return an empty copy.
  const times = await page.evaluateHandle(() => {
    const times: number[] = [];
    const hear = ({ timeStamp }: KeyboardEvent) =>
      requestAnimationFrame(() => {
        // The message is handled after the frame in which it was posted. `timeStamp` counts from
        // the same origin as `performance.now()`, so the two can be subtracted.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => times.push(performance.now() - timeStamp);
        port2.postMessage(0);
      });
    addEventListener("keydown", hear, true);
    return times;
  });
  await page.waitForTimeout(1000);
  for (let count = 0; count < 60; count++) {
    await page.keyboard.press("a");
    await page.waitForTimeout(10);
  }
  return middle(await times.jsonValue());
}

const keys = () =>
  inPage(async (page) => {
    const figures: Record<string, number> = {};
    for (const [name, draft] of Object.entries(drafts)) {
      await page.evaluate((draft) => composer.store.draft("main", draft), draft);
      figures[`${name}, ms`] = await key(page);
    }
    await page.evaluate(() => {
      const field = document.createElement("textarea");
      field.style.cssText =
        "position: fixed; inset: 0 0 auto; width: 700px; height: 264px; background: white";
      document.body.append(field);
      field.focus();
    });
    for (const [name, draft] of Object.entries(drafts)) {
      await page.locator("textarea").evaluate((field: HTMLTextAreaElement, draft) => {
        field.value = draft;
      }, draft);
      figures[`${name}, plain field, ms`] = await key(page);
    }
    return figures;
  });

/**
 * The text is 1,000 lines of 50 characters with 999 breaks between them: 1,000 × 51 − 1 = 50,999.
 */
const paste = () =>
  inPage(async (page) => ({
    "to the end of the frame, ms": await page.evaluate(
      async (text) => {
        const clipboardData = new DataTransfer();
        clipboardData.setData("text/plain", text);
        const began = performance.now();
        // An event made by a script has no default action, so whatever text goes in is put there
        // by the page's own paste handler.
        document.activeElement!.dispatchEvent(
          new ClipboardEvent("paste", { clipboardData, cancelable: true }),
        );
        await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        return performance.now() - began;
      },
      drafts["100,000 characters in 2,000 lines"].slice(0, 50_999),
    ),
  }));

export const cases = [
  { name: "a key, to the end of its frame", run: keys },
  { name: "1,000 lines pasted", run: paste },
];
