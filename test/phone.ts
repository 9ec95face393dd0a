import { type Browser, type BrowserContext, chromium, devices, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach } from "vitest";
import { type GatewayServer, type ServerOptions, startServer } from "../dev/server/server.ts";
import phoneConfig from "../phone/vite.config.ts";
import { serve } from "./pages.ts";
import { patience } from "./until.ts";

let pages: Awaited<ReturnType<typeof serve>>;
export let gateway: GatewayServer;
export let phone: BrowserContext;
export let page: Page;

/** Gives each test of one file a phone and a gateway. */
export function phoneBeside(options: ServerOptions): void {
  let browser: Browser;

  beforeAll(async () => {
    pages = await serve("index.html", {
      css: phoneConfig.css,
      root: new URL("../phone", import.meta.url).pathname,
      modules: ["host/sealed.ts"],
      // Only a page that is not the phone's own joins by the code in its address.
      define: { "import.meta.env.DEV": "true" },
    });
    browser = await chromium.launch({ executablePath: process.env.HALVEX_BROWSER, args: ["--no-sandbox"] });
  });

  beforeEach(async () => {
    gateway = await startServer(options);
    phone = await browser.newContext({ ...devices["iPhone 15"] });
    phone.setDefaultTimeout(patience);
    page = await phone.newPage();
  });

  afterEach(async () => {
    await phone.close();
    await gateway.stop();
  });

  afterAll(async () => {
    await browser?.close();
    await pages?.close();
  });
}

/** The phone's page; with a code it has joined, and shows its list of chats. */
export const open = (code = "") => page.goto(`${pages.url}?web#${encodeURIComponent(code)}`);

export const inList = (name: RegExp) => page.getByRole("button", { name }).first();
