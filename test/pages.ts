import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
} from "playwright-core";
import { build, type InlineConfig, type Plugin, preview } from "vite";
import { afterAll, afterEach, beforeAll, expect, vi } from "vitest";
import { patience } from "./until.ts";

export interface Pages {
  /** A new page in place of the last one, with nothing stored; it shows nothing yet. */
  renew(options?: BrowserContextOptions): Promise<Page>;
  /** Where the entry is shown, the query behind it. */
  address(query?: string): string;
}

const own = (path: string): string => new URL(path, import.meta.url).pathname;

/**
 * Builds a page as people get it, and serves it: from a development server each load would fetch its 500 modules anew.
 * `modules` are served beside it, for tests that import them there.
 */
export async function serve(
  entry: string,
  { root, modules = [], ...more }: InlineConfig & { root: string; modules?: string[] },
): Promise<{ url: string; close(): Promise<void> }> {
  const outDir = mkdtempSync(join(tmpdir(), "halvex-built-"));
  const page = join(root, entry.replace(/tsx$/, "html"));
  const shell: Plugin = {
    name: "fixture",
    resolveId: (id) => (id === page ? id : undefined),
    load: (id) =>
      id === page ? `<div id="root"></div><script type="module" src="/${entry}"></script>` : undefined,
  };
  // What the tests run in is neither this nor "development", and Vite would mix the two.
  vi.stubEnv("NODE_ENV", "production");
  await build({
    configFile: false,
    ...more,
    root,
    base: "./",
    logLevel: "error",
    ...(entry.endsWith(".tsx") && { plugins: [shell] }),
    build: {
      outDir,
      target: "chrome123",
      minify: false,
      modulePreload: { polyfill: false },
      reportCompressedSize: false,
      rolldownOptions: {
        input: [page, ...modules.map((path) => join(root, path))],
        preserveEntrySignatures: "strict",
        checks: { moduleLevelDirective: false },
        output: { entryFileNames: "[name].js" },
      },
    },
  });
  vi.unstubAllEnvs();
  const server = await preview({
    configFile: false,
    root: outDir,
    logLevel: "error",
    build: { outDir },
    preview: { port: 0, host: "127.0.0.1" },
  });
  return {
    url: `${server.resolvedUrls?.local[0]}${page.slice(root.length).replace(/^\//, "")}`,
    async close() {
      await server.close();
      rmSync(outDir, { recursive: true, force: true });
    },
  };
}

/**
 * Shows a page of the window, or a fixture by its name, in a real browser for the tests of one file. No error may
 * be left unheard in it.
 */
export function pagesOf(entry: `${string}.html` | `${string}.tsx`, ...modules: string[]): Pages {
  let server: Awaited<ReturnType<typeof serve>>;
  let browser: Browser;
  let context: BrowserContext | undefined;
  let errors: Error[] = [];

  beforeAll(async () => {
    const root = own(entry.endsWith(".tsx") ? "fixtures" : "../src/renderer");
    [server, browser] = await Promise.all([
      serve(entry, { root, modules }),
      chromium.launch({ executablePath: process.env.HALVEX_BROWSER, args: ["--no-sandbox"] }),
    ]);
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
      context.setDefaultTimeout(patience);
      const page = await context.newPage();
      page.on("pageerror", (error) => errors.push(error));
      return page;
    },
    address: (query = "") => `${server.url}${query}`,
  };
}

/** Where a part stands once neither it nor anything around it moves, also where it is drawn anew meanwhile. */
export async function restingPlace(part: Locator): Promise<Pick<DOMRect, "x" | "y" | "width" | "height">> {
  const place = await part.evaluate(async (element) => {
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
    return element.isConnected ? JSON.parse(place()) : null;
  });
  return place ?? restingPlace(part);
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
