import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
} from "playwright-core";
import { createServer, type ViteDevServer } from "vite";
import { afterAll, afterEach, beforeAll, expect } from "vitest";

export interface Pages {
  /** A new page in place of the last one, with nothing stored; it shows nothing yet. */
  renew(options?: BrowserContextOptions): Promise<Page>;
  /** Where the entry is shown, the query behind it. */
  address(query?: string): string;
}

const own = (path: string): string => new URL(path, import.meta.url).pathname;

/**
 * Shows a page of the window, or a fixture by its name, in a real browser for the tests of one file. No error may
 * be left unheard in it.
 */
export function pagesOf(entry: `${string}.html` | `${string}.tsx`): Pages {
  const fixture = entry.endsWith(".tsx") ? own(`fixtures/${entry}`) : undefined;
  let server: ViteDevServer;
  let browser: Browser;
  let context: BrowserContext | undefined;
  let errors: Error[] = [];

  beforeAll(async () => {
    server = await createServer({
      logLevel: "error",
      // What is prepared ahead makes no page load anew.
      cacheDir: own(`../.build/vite-${entry}`),
      optimizeDeps: { entries: [fixture ?? entry] },
      server: { port: 0, hmr: false, watch: null, fs: { strict: false } },
    });
    await server.listen();
    browser = await chromium.launch({ executablePath: process.env.HALVEX_BROWSER, args: ["--no-sandbox"] });
  });

  afterEach(() => expect(errors).toEqual([]));

  afterAll(async () => {
    await browser?.close();
    await server?.close();
  });

  return {
    async renew(options) {
      await context?.close();
      errors = [];
      context = await browser.newContext(options);
      const page = await context.newPage();
      page.on("pageerror", (error) => errors.push(error));
      await page.route("**/blank", (route) =>
        route.fulfill({
          contentType: "text/html",
          body: `<div id="root"></div><script type="module" src="/@fs${fixture}"></script>`,
        }),
      );
      return page;
    },
    address: (query = "") => `${server.resolvedUrls?.local[0]}${fixture ? "blank" : entry}${query}`,
  };
}

/** Where a part stands once neither it nor anything around it moves. */
export function restingPlace(part: Locator): Promise<Pick<DOMRect, "x" | "y" | "width" | "height">> {
  return part.evaluate(async (element) => {
    const place = () => JSON.stringify(element.getBoundingClientRect());
    // What moves with a scrolled list never ends.
    const moves = ({ effect, playState, timeline }: Animation) =>
      timeline === document.timeline &&
      playState === "running" &&
      effect instanceof KeyframeEffect &&
      effect.target?.contains(element) &&
      effect.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
    for (let before = ""; place() !== before || document.getAnimations().some(moves); ) {
      before = place();
      await new Promise(requestAnimationFrame);
    }
    return JSON.parse(place());
  });
}

/**
 * Sends by Enter what stands in the quick panel's field, and settles once the panel has said this. It says so only for a moment, and the browser
 * never tells of a real key's end in a window that is gone by then.
 */
export async function sendOff(field: Locator, says: string): Promise<void> {
  const said = field.page().evaluate(
    (text) =>
      new Promise<void>((done) => {
        const look = () => document.body.textContent.includes(text) && done();
        new MutationObserver(look).observe(document.body, {
          characterData: true,
          childList: true,
          subtree: true,
        });
      }),
    says,
  );
  await field.dispatchEvent("keydown", { key: "Enter" });
  await said;
}

/** Types through an input method; without a choice it stays open, and an empty one calls it off. */
export async function inputMethod(page: Page): Promise<(letters: string, choice?: string) => Promise<void>> {
  const input = await page.context().newCDPSession(page);
  const show = (text: string) =>
    input.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  return async (letters, choice) => {
    for (let end = 1; end <= letters.length; end++) await show(letters.slice(0, end));
    if (choice) await input.send("Input.insertText", { text: choice });
    if (choice === "") await show("");
  };
}
