/*
 * Runs one headless Chromium on demand and answers requests to watch, steer and fill its pages.
 * Requests arrive through `browser.request`, which picks a handler by method and path; most act on
 * the tab in front unless they name another. Watching takes two steps: a request stores the
 * picture's settings under a one-time key, and the socket that connects with that key receives the
 * frames. Tabs, the front tab and the steering device are shared by all who connect, so one
 * person's action shows up for everyone.
 */
import type { Browser, CDPSession, Page } from "playwright-core";
import type { WebSocket } from "ws";
import type { BrowserReply } from "../../src/shared/methods/settings.ts";
import { number, type Raw, record, records, string } from "../../src/shared/read.ts";
import type { Methods } from "./gateway.ts";
import { secret } from "./key-ring.ts";
import { shop, shopPage } from "./shop.ts";

/** The browser that the Bots use: a real one without a window, which people watch and steer. */
interface BotBrowser {
  methods: Methods;
  /** Answers a connection that wants the picture; false when the address is none of this browser's. */
  show(socket: WebSocket, address: string): boolean;
  /** The tab in front, for what a Bot does there by itself. */
  page(): Promise<Page>;
  stop(): Promise<void>;
}

interface Cast {
  maxWidth: number;
  maxHeight: number;
  quality: number;
}

const castPath = "/browser/cast/";
/** The address that stands for any page is the shop's too: nothing here comes from outside. */
const ownPages = /^https:\/\/(?:shop\.example|example\.com)\//;
/**
 * Pages open at this size, and a screencast that names no size of its own gets it too.
 */
const view = { width: 1280, height: 800 };

/** What is read of an element within the page. */
interface Control {
  tagName: string;
  textContent: string;
  dataset: Record<string, string>;
  labels?: ArrayLike<{ firstChild: { textContent: string } }>;
  getAttribute(name: string): string | null;
  getBoundingClientRect(): { x: number; y: number; width: number; height: number };
}

const controls = "a[href],button,input,select,textarea,[role]";

/** Marks what a person could press or fill, and says what it is. Runs within the page. */
const annotate = (all: Control[]) =>
  all.flatMap((element, index) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    // Elements without a size can't be clicked, so they are left out. Their number is still used
    // up: with the second of three hidden, the refs are e1 and e3.
    if (width === 0 || height === 0) return [];
    // These tables have to stay inside the function, because Playwright sends its source to the
    // page, where names from this module do not exist.
    const byTag: Record<string, string> = { A: "link", BUTTON: "button", SELECT: "combobox" };
    const byType: Record<string, string> = { search: "searchbox", checkbox: "checkbox", radio: "radio" };
    const type = element.getAttribute("type") ?? "";
    // A written role wins, then the tag, then the input's type, and whatever is left counts as a
    // textbox. An input of type checkbox has no entry by tag and so becomes "checkbox".
    const role = element.getAttribute("role") ?? byTag[element.tagName] ?? byType[type] ?? "textbox";
    const label = element.getAttribute("aria-label") ?? element.labels?.[0]?.firstChild.textContent;
    const ref = `e${index + 1}`;
    // Left on the element itself so that `POST /act` can find it again. A newly loaded page has no
    // marks until the next screenshot.
    element.dataset.ref = ref;
    const name = (label ?? element.textContent).trim();
    return { ref, number: index + 1, role, name, box: { x, y, width, height } };
  });

export function createBrowser(executablePath = process.env.HALVEX_BROWSER): BotBrowser {
  // Holds the promise, not the browser, so that two tabs opened at the same moment share one
  // launch.
  let starting: Promise<Browser> | undefined;
  // The tab opened last; when it closes, the newest of those still open takes its place.
  let front: Page | undefined;
  /** The device that steers: the last that took over. Until it gives back, the Bot waits. */
  let holder: string | undefined;
  // Settings that wait for their socket. An entry is removed by the first connection that uses its
  // key.
  const casts = new Map<string, Cast>();
  const tabs = new Map<string, Page>();
  const watchers = new Set<WebSocket>();

  async function begin(): Promise<Browser> {
    if (!executablePath) throw new Error("browser not running");
    // Loaded here so that a server whose browser is never used does not need to load Playwright.
    const { chromium } = await import("playwright-core");
    // For root `getuid` gives 0, which is falsy, so root gets the flag: Chromium does not start as
    // root with its sandbox on. Where there is no `getuid`, the flag is passed as well.
    const browser = await chromium.launch({
      executablePath,
      args: process.getuid?.() ? [] : ["--no-sandbox"],
    });
    // Forgetting the promise lets the next tab launch a new browser instead of using the dead one.
    browser.on("disconnected", () => {
      starting = undefined;
    });
    return browser;
  }

  async function open(address: string): Promise<string> {
    starting ??= begin();
    const page = await (await starting).newPage({ viewport: view, locale: "zh-CN" });
    const id = secret();
    tabs.set(id, page);
    page.on("close", () => {
      tabs.delete(id);
      if (front === page) front = [...tabs.values()].at(-1);
    });
    // Set up before the first navigation, or the first page would be looked for on the network. An
    // address for which `shopPage` has nothing is aborted.
    await page.route(ownPages, (route) => {
      const body = shopPage(route.request().url());
      return body ? route.fulfill({ body, contentType: "text/html; charset=utf-8" }) : route.abort();
    });
    front = page;
    // A page that fails to load keeps its tab, and its id is still returned.
    await page.goto(address).catch(() => {});
    return id;
  }

  async function page(): Promise<Page> {
    if (!front) await open(`${shop}/`);
    return front!;
  }

  // Searches by page, and gives an empty id for a tab that has just closed.
  const idOf = (page: Page): string => [...tabs].find(([, one]) => one === page)?.[0] ?? "";
  // Without an id the front tab is meant, and one is opened if there is none. An unknown id is an
  // error, so input never lands in another tab by mistake.
  const tab = async (id: unknown): Promise<Page> => {
    const named = typeof id === "string" ? tabs.get(id) : await page();
    if (!named) throw new Error("tab not found");
    return named;
  };

  async function input(page: Page, one: Readonly<Record<string, unknown>>): Promise<void> {
    const { mouse, keyboard } = page;
    if (one.kind === "clickCoords") await mouse.click(number(one.x) ?? 0, number(one.y) ?? 0);
    else if (one.kind === "insertText") await keyboard.insertText(string(one.text));
    else if (one.kind === "press") await keyboard.press(string(one.key));
    else throw new Error("unknown input");
  }

  type Answer = (body: Raw, device: string) => BrowserReply | Promise<BrowserReply>;
  const control: Answer = (_, device) => ({ controlled: holder !== undefined, byYou: holder === device });
  // Keys are the method and the path with one space between, exactly as `browser.request` joins
  // them.
  const answers: Record<string, Answer> = {
    async "POST /screencast"({ maxWidth, maxHeight, quality }) {
      const key = secret();
      const [width, height] = [number(maxWidth) ?? view.width, number(maxHeight) ?? view.height];
      casts.set(key, { maxWidth: width, maxHeight: height, quality: number(quality) ?? 72 });
      return { wsPath: castPath + key, url: (await page()).url() };
    },
    "GET /control": control,
    "POST /control"(body, device) {
      holder = device;
      return control(body, device);
    },
    "DELETE /control"(body, device) {
      // Only the device that steers can give back, so a late request from an earlier one changes
      // nothing.
      if (holder === device) holder = undefined;
      return control(body, device);
    },
    "GET /tabs": () => ({ tabs: [...tabs].map(([targetId, one]) => ({ targetId, url: one.url() })) }),
    "POST /tabs/open": async ({ url }) => ({ targetId: await open(string(url)), url: string(url) }),
    "POST /screenshot": async ({ targetId }) => ({
      annotations: await (await tab(targetId)).locator(controls).evaluateAll(annotate as never),
    }),
    async "POST /operator/input"({ targetId, inputs }, device) {
      if (holder !== device) return { error: "control was not taken" };
      // Inputs run one after another, since a key press may depend on the click before it. The tab
      // is looked up for each, so without a `targetId` the rest follow a change of front tab.
      for (const one of records(inputs)) await input(await tab(targetId), one);
      return {};
    },
    async "POST /act"({ targetId, kind, fields }) {
      if (kind !== "fill") throw new Error("not supported");
      const page = await tab(targetId);
      // Refs come from the last annotation of the page. Everything but letters, digits and
      // underscores is stripped so that a ref can't break out of the quoted selector: `e3"]`
      // becomes `e3`.
      for (const { ref, value } of records(fields))
        await page
          .locator(`[data-ref="${string(ref).replace(/\W/g, "")}"]`)
          .fill(string(value), { timeout: 5000 });
      return {};
    },
  };

  async function send(socket: WebSocket, { maxWidth, maxHeight, quality }: Cast): Promise<void> {
    let shown: Page | undefined;
    let session: CDPSession | undefined;
    let told = "";
    /** Says which page is shown, once for each. */
    async function tell(now: Page, type: "ready" | "meta"): Promise<void> {
      // The evaluation fails while the page is being replaced. Nothing is sent then, and the next
      // round tries again.
      const title = await now.evaluate<string>("document.title").catch(() => undefined);
      if (title === undefined) return; // another page is on its way
      const about = { url: now.url(), title, targetId: idOf(now) };
      const text = JSON.stringify(about);
      if (text !== told) socket.send(JSON.stringify({ type, ...about }));
      told = text;
    }
    /** Follows the tab in front. */
    async function follow(): Promise<void> {
      const now = await page();
      // Getting the page can take a while, for it may have to start the browser, and the watcher
      // may have left meanwhile.
      if (socket.readyState !== socket.OPEN) return;
      if (now === shown) return tell(now, "meta");
      // Set before the waiting below, so that the next round finds the page already shown and does
      // not start a second cast. The old session is detached to stop the frames of the former tab.
      shown = now;
      await session?.detach().catch(() => {});
      session = await now.context().newCDPSession(now);
      session.on("Page.screencastFrame", ({ data, metadata, sessionId }) => {
        const meta = Buffer.from(
          JSON.stringify({
            url: now.url(),
            cssWidth: metadata.deviceWidth,
            cssHeight: metadata.deviceHeight,
          }),
        );
        // A frame is four bytes of length, most significant first, then the JSON, then the JPEG.
        // With 70 bytes of JSON the picture begins at byte 74.
        const length = Buffer.alloc(4);
        length.writeUInt32BE(meta.length);
        socket.send(Buffer.concat([length, meta, Buffer.from(data, "base64")]));
        // Chromium holds back further frames until those it sent are acknowledged.
        void session?.send("Page.screencastFrameAck", { sessionId }).catch(() => {});
      });
      await tell(now, "ready");
      await session.send("Page.startScreencast", { format: "jpeg", quality, maxWidth, maxHeight });
    }
    // Looks twice a second for a new front tab, address or title. A failure closes the socket,
    // whose close handler then stops this timer.
    const watching = setInterval(() => void follow().catch(() => socket.close(4004)), 500);
    watchers.add(socket);
    socket.on("close", () => {
      watchers.delete(socket);
      clearInterval(watching);
      void session?.detach().catch(() => {});
    });
    await follow();
  }

  return {
    methods: {
      async "browser.request"({ method, path, body }: Raw, { deviceId }) {
        const answer = answers[`${method} ${path}`];
        if (!answer) throw new Error(`not supported: ${method} ${path}`);
        return { body: await answer(record(body), deviceId) };
      },
    },
    show(socket, address) {
      if (!address.startsWith(castPath)) return false;
      const key = address.slice(castPath.length);
      const cast = casts.get(key);
      // Removed whether or not it was there, so an address works for one connection only. A second
      // try is closed with 4001, while 4004 means that the cast itself failed.
      casts.delete(key);
      if (cast) send(socket, cast).catch(() => socket.close(4004));
      else socket.close(4001);
      return true;
    },
    page,
    async stop() {
      for (const socket of watchers) socket.terminate();
      // A launch still under way is waited for and then closed. One that failed leaves nothing to
      // close, so its error is dropped.
      await (await starting?.catch(() => undefined))?.close();
    },
  };
}
