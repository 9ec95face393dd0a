import { existsSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { ChannelReply } from "../../../shared/channels.ts";
import { writeStored } from "../../disk.ts";
import type { Bounds, Size } from "../desktop.ts";
import { dropForeignLock } from "../lock.ts";
import { escapeScript } from "../pages.ts";
import { dropTornWrites } from "../torn.ts";
import { type Message, Pipe } from "./pipe.ts";
import { binding, frameScript, guardScript, hostScript, longText, type Told } from "./scripts.ts";
import type { ChromiumWindow, Target } from "./window.ts";

interface BrowserOptions {
  program: string;
  /** The folder where the browser keeps what the pages store. */
  profile: string;
  headless: boolean;
  asMac: boolean;
  /** The origin of the window pages. */
  origin: string;
  /** A server on this computer that makes the pages during development: the one address that is fetched directly. */
  direct?: string;
  request(from: ChromiumWindow, channel: string, args: unknown[]): Promise<ChannelReply> | undefined;
  fetch(request: PageRequest): Promise<PageAnswer | null>;
}

export interface PageRequest {
  url: URL;
  method: string;
  headers: Record<string, string>;
  /** What the page wants it for: "Document", "Image" … */
  use: string;
}

export interface PageAnswer {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array;
}

const quiet = [
  "no-first-run",
  "no-default-browser-check",
  "disable-sync",
  "disable-extensions",
  "disable-quic",
  "disable-breakpad",
  "disable-background-networking",
  "disable-component-update",
  "disable-background-timer-throttling",
  "disable-backgrounding-occluded-windows",
  "disable-renderer-backgrounding",
  // The one would follow where each link of a page stands, the other prepares parts of a browser that no window shows.
  "disable-features=NavigationPredictor,PreloadTopChromeWebUI",
  "password-store=basic",
  "use-mock-keychain",
  "lang=zh-CN",
  "accept-lang=zh-CN",
];

/** Without a display there is none to be found, and pages would take the person for one with a touch screen. */
const withMouse =
  "--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4";

/** What a browser offers of itself over its pages, and an application doesn't. */
const preferences = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

function prepare(profile: string): void {
  const file = join(profile, "Default/Preferences");
  if (existsSync(file)) return;
  try {
    writeStored(file, JSON.stringify(preferences));
  } catch {
    // On a full disk the browser does without, and the next start tries again.
  }
}

interface Events {
  "Target.attachedToTarget": { sessionId: string; targetInfo: { targetId: string; url: string } };
  "Target.detachedFromTarget": { sessionId: string };
  "Page.windowOpen": { url: string };
  "Inspector.targetCrashed": object;
  "Page.domContentEventFired": object;
  "Page.loadEventFired": object;
  "Page.javascriptDialogOpening": { url: string };
  "Runtime.bindingCalled": { executionContextId: number; payload: string };
  "Fetch.requestPaused": {
    requestId: string;
    resourceType: string;
    request: { url: string; method: string; headers: Record<string, string> };
  };
}

interface Evaluated<T> {
  result: { value: T };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}

/** How long windows may take to close. */
const closing = 1000;

/** A page that was asked for and has not come yet. */
interface Due {
  come(session: string): void;
  fail(error: Error): void;
}

/** The windows of a Chromium that runs only while one of them is open. */
export class Browser {
  version = "";
  /** Hears everything that the browser says. */
  readonly taps = new Set<(message: Message) => void>();
  #options: BrowserOptions;
  #pipe: Pipe | null = null;
  #windows = new Map<string, ChromiumWindow>();
  /** By session: the window in which a document of a process of its own is shown. */
  #frames = new Map<string, ChromiumWindow>();
  #due: Due[] = [];
  #blank: Promise<string> | null = null;
  #turn: Promise<unknown> = Promise.resolve();
  #secret = `k${crypto.randomUUID()}`;
  #launched = 0;
  #stopped = false;

  constructor(options: BrowserOptions) {
    this.#options = options;
  }

  get origin(): string {
    return this.#options.origin;
  }

  /** The process that runs now. */
  get pid(): number | undefined {
    return this.#pipe?.pid;
  }

  /** Starts the browser before the first window is asked for; whoever asks hears of a failure. */
  warm(): void {
    this.#first().catch(() => {});
  }

  /** Loads the window's page, in a new window of the browser when it has none yet. */
  show(window: ChromiumWindow): Promise<void> {
    return this.#next(async () => {
      if (window.closed) return;
      if (window.target) await window.target.send("Page.navigate", { url: this.#address(window) });
      else await this.#open(window);
    });
  }

  /** The room for windows on the display where the browser shows its first one. */
  workArea(): Promise<Bounds> {
    return this.#next(async () => this.#room(this.#living() ?? (await this.#first())));
  }

  async #room(session: string): Promise<Bounds> {
    const { result } = await this.#send<Evaluated<Bounds>>(
      "Runtime.evaluate",
      {
        expression: `({ x: screen.availLeft, y: screen.availTop,
          width: screen.availWidth, height: screen.availHeight })`,
        returnByValue: true,
      },
      session,
    );
    return result.value;
  }

  /** Runs a constant script in the window that the person used last, as if they had asked for it there. */
  async inPage<T>(expression: string): Promise<T> {
    await this.#turn.catch(() => {}); // it may be just opening
    const windows = [...this.#windows.values()];
    const window = windows.find((window) => window.focused) ?? windows[0];
    await window?.loaded();
    const target = window?.target;
    if (!target) throw new Error("没有打开的窗口");
    // The clipboard serves only a page that has the focus.
    await target.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    const { result, exceptionDetails } = await target.send<Evaluated<T>>("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    target.send("Emulation.setFocusEmulationEnabled", { enabled: false });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Sends a message as it stands and answers its id. */
  post(message: Message): number {
    return this.#pipe?.post(message) ?? 0;
  }

  /** A session of its own for another client of the browser. */
  async attach(): Promise<string> {
    return (await this.#send<{ sessionId: string }>("Target.attachToBrowserTarget", {})).sessionId;
  }

  /** Pages that end with the browser aren't told, and lose what they have yet to store: the windows close first. */
  async stop(): Promise<void> {
    this.#stopped = true;
    const pipe = this.#pipe;
    if (!pipe) return;
    for (const window of this.#windows.values()) window.close();
    if (this.#windows.size > 0) await Promise.race([pipe.ended, wait(closing, undefined, { ref: false })]);
    await pipe.close();
  }

  /** One thing at a time: the browser doesn't say which page belongs to which request for one. */
  #next<T>(run: () => Promise<T>): Promise<T> {
    const turn = this.#turn.catch(() => {}).then(run);
    turn.catch(() => {});
    this.#turn = turn;
    return turn;
  }

  #address(window: ChromiumWindow): string {
    const query = new URLSearchParams(window.query).toString();
    return `${this.#options.origin}/index.html${query && "?"}${query}`;
  }

  #living(): string | undefined {
    return this.#windows.keys().next().value;
  }

  #send<T>(method: string, params: object, session?: string): Promise<T> {
    return this.#pipe?.send<T>(method, params, session) ?? Promise.reject(new Error("The browser has ended"));
  }

  /** The blank window with which the browser begins. */
  #first(): Promise<string> {
    this.#blank ??= this.#launch();
    return this.#blank;
  }

  async #launch(): Promise<string> {
    await this.#pipe?.ended;
    if (this.#stopped) throw new Error("The application is ending");
    const { program, profile, headless, asMac, origin, direct } = this.#options;
    this.#launched = Date.now();
    prepare(profile);
    dropForeignLock(profile, profile);
    dropTornWrites(join(profile, "Default"));
    const pipe = new Pipe(
      program,
      [
        ...quiet.map((flag) => `--${flag}`),
        // Nothing goes out past the shell, the browser's own calls home included.
        `--host-resolver-rules=MAP * ~NOTFOUND${direct ? `, EXCLUDE ${new URL(direct).hostname}` : ""}`,
        `--user-data-dir=${profile}`,
        "--app=data:text/html,",
        ...(headless ? ["--headless=new", "--screen-info={1600x1000}", withMouse] : []),
        ...(asMac ? ["--user-agent=Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)"] : []),
        ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
      ],
      (message) => this.#hear(message),
    );
    this.#pipe = pipe;
    pipe.ended.then((reason) => this.#ended(reason));
    const first = new Promise<string>((come, fail) => this.#due.push({ come, fail }));
    pipe.send("Browser.setDownloadBehavior", { behavior: "deny" });
    pipe.send("Browser.grantPermissions", {
      origin,
      permissions: ["clipboardReadWrite", "clipboardSanitizedWrite"],
    });
    pipe.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }],
    });
    const named = pipe.send<{ product: string }>("Browser.getVersion");
    const session = await first;
    this.version = (await named).product.replace(/^.*\//, "");
    return session;
  }

  /** After a crash the windows come back; a browser that dies right after its start has lost them. */
  #ended(reason: Error): void {
    const lost = [...this.#windows.values()];
    const again = !this.#stopped && Date.now() - this.#launched > 1000;
    this.#pipe = null;
    this.#blank = null;
    this.#windows.clear();
    this.#frames.clear();
    for (const due of this.#due.splice(0)) due.fail(reason);
    for (const window of lost) {
      window.target = null;
      window.started();
      if (again) window.load(window.query);
      else window.gone();
    }
  }

  async #open(window: ChromiumWindow): Promise<void> {
    const started = new Promise<void>((done) => {
      window.started = done;
    });
    const from = this.#living();
    try {
      if (from) await this.#popUp(from, window);
      else await this.#begin(window);
    } catch (error) {
      // The window that was to open this one has just closed.
      if (from && !this.#windows.has(from) && !this.#stopped) return this.#open(window);
      setImmediate(() => window.gone()); // the application ends with its last window, and first says why
      throw error;
    }
    await started;
    if (from && window.wanted === "full") window.maximize();
    if (window.closed) window.target?.send("Page.close");
    else window.target?.send("Page.resetNavigationHistory");
  }

  async #begin(window: ChromiumWindow): Promise<void> {
    const session = await this.#first();
    this.#blank = null;
    await this.#adopt(session, window);
    const seat = await this.#seat(session, window);
    // The page comes while its window takes its place.
    const loads = window.target?.send("Page.navigate", { url: this.#address(window) });
    await window.place(seat);
    if (window.wanted === "full") window.maximize();
    await loads;
  }

  /** A window that is to fill the room is maximised; this is what it falls back to. */
  async #seat(session: string, { wanted }: ChromiumWindow): Promise<Size & Partial<Bounds>> {
    if (wanted !== "full") return wanted;
    const { x, y, width, height } = await this.#room(session);
    const [across, down] = [Math.round(width / 10), Math.round(height / 10)];
    return { x: x + across, y: y + down, width: width - 2 * across, height: height - 2 * down };
  }

  /** Only a page can open a window without tabs and address bar. */
  async #popUp(from: string, window: ChromiumWindow): Promise<void> {
    const url = JSON.stringify(this.#address(window));
    const { width, height, x, y } = { x: null, y: null, ...(await this.#seat(from, window)) };
    const expression = `void open(${url}, "", "popup,noopener,width=${width},height=${height}" +
      ",left=" + (${x} ?? screen.availLeft + (screen.availWidth - ${width}) / 2) +
      ",top=" + (${y} ?? screen.availTop + (screen.availHeight - ${height}) / 2))`;
    return new Promise((done, fail) => {
      const due: Due = { come: (session) => done(void this.#adopt(session, window)), fail };
      this.#due.push(due);
      this.#send("Runtime.evaluate", { userGesture: true, expression }, from).catch((error) => {
        this.#due = this.#due.filter((other) => other !== due);
        fail(error);
      });
    });
  }

  /** Everything that must stand before the window's page may run; settles with the last of it. */
  #adopt(session: string, window: ChromiumWindow): Promise<unknown> {
    const target: Target = { send: (method, params = {}) => this.#send(method, params, session) };
    const { origin } = this.#options;
    window.target = target;
    this.#windows.set(session, window);
    target.send("Inspector.enable");
    target.send("Page.enable");
    target.send("Runtime.enable");
    // Nobody reads them, and for the first one the browser would parse all scripts again.
    target.send("Runtime.setMaxCallStackSizeToCapture", { size: 0 });
    target.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
    target.send("Runtime.addBinding", { name: binding, executionContextName: this.#secret });
    target.send("Page.addScriptToEvaluateOnNewDocument", {
      source: guardScript(this.#secret, origin),
      worldName: this.#secret,
    });
    this.#followFrames(session);
    return target.send("Page.addScriptToEvaluateOnNewDocument", { source: hostScript(this.#secret, origin) });
  }

  /** Documents within the page may run in processes of their own, as PDF documents do. */
  #followFrames(session: string): void {
    const filter = [{ type: "iframe" }];
    this.#send(
      "Target.setAutoAttach",
      { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter },
      session,
    );
  }

  #adoptFrame(session: string, window: ChromiumWindow): void {
    this.#frames.set(session, window);
    this.#send("Runtime.enable", {}, session);
    this.#send("Runtime.addBinding", { name: binding, executionContextName: this.#secret }, session);
    const script = { source: frameScript, worldName: this.#secret, runImmediately: true };
    this.#send("Page.enable", {}, session);
    this.#send("Page.addScriptToEvaluateOnNewDocument", script, session);
    this.#followFrames(session);
  }

  #hear(message: Message): void {
    for (const tap of this.taps) tap(message);
    const { method, params, sessionId } = message;
    if (!method) return;
    const is = <K extends keyof Events>(event: K, heard: unknown): heard is Events[K] => method === event;
    if (!sessionId) {
      if (is("Target.attachedToTarget", params)) this.#attached(params);
      if (is("Target.detachedFromTarget", params)) this.#detached(params.sessionId);
      return;
    }
    const around = this.#windows.get(sessionId) ?? this.#frames.get(sessionId);
    if (around && is("Target.attachedToTarget", params)) this.#adoptFrame(params.sessionId, around);
    if (is("Target.detachedFromTarget", params)) this.#frames.delete(params.sessionId);
    if (this.#frames.has(sessionId)) {
      if (is("Runtime.bindingCalled", params))
        around?.target?.send("Runtime.evaluate", { expression: escapeScript });
      return;
    }
    const window = this.#windows.get(sessionId);
    if (!window) return;
    if (is("Page.windowOpen", params) && this.#due.length === 0) window.tell("away", params.url);
    if (is("Inspector.targetCrashed", params)) window.tell("crashed");
    const begun = window.target?.world !== undefined; // else it is still the blank page
    if (is("Page.domContentEventFired", params) && begun) window.tell("ready");
    if (is("Page.loadEventFired", params) && begun) {
      window.loading = false;
      window.tell("loaded");
    }
    // A document that the page shows would ask there in the application's name.
    if (is("Page.javascriptDialogOpening", params) && !params.url.startsWith(`${this.#options.origin}/`))
      window.target?.send("Page.handleJavaScriptDialog", { accept: false });
    if (is("Runtime.bindingCalled", params))
      this.#told(window, params.executionContextId, JSON.parse(params.payload));
    if (is("Fetch.requestPaused", params)) this.#fetch(window, params);
  }

  #attached({ sessionId, targetInfo }: Events["Target.attachedToTarget"]): void {
    if (!targetInfo.url.startsWith("devtools:")) {
      const due = this.#due.shift();
      if (due) due.come(sessionId);
      else this.#send("Target.closeTarget", { targetId: targetInfo.targetId }); // the page's own window
    }
    this.#send("Runtime.runIfWaitingForDebugger", {}, sessionId);
  }

  #detached(session: string): void {
    const window = this.#windows.get(session);
    this.#windows.delete(session);
    window?.started();
    window?.gone();
    if (this.#windows.size === 0 && this.#due.length === 0) this.#pipe?.close();
  }

  async #told(window: ChromiumWindow, world: number, told: Told): Promise<void> {
    const target = window.target;
    if (!target) return;
    if (told.kind !== "request") {
      window.hear(told);
      if (told.kind !== "started") return;
      target.world = world;
      window.started();
      return;
    }
    // Texts of JSON know no undefined: what was left out comes as null.
    const args = window.whole(told).map((value) => value ?? undefined);
    const reply = await this.#options.request(window, told.channel, args);
    if (target.world !== world) return; // a reloaded page does not wait
    const json = reply?.ok ? reply.json : undefined;
    const text = reply?.ok && typeof reply.value === "string" ? reply.value : "";
    if (!json && text.length <= longText) window.give({ id: told.id, reply });
    else {
      const paths = window.keep(json ?? Buffer.from(text));
      window.give({ id: told.id, reply: { ok: true, paths, json: json !== undefined } });
    }
  }

  async #fetch(window: ChromiumWindow, paused: Events["Fetch.requestPaused"]): Promise<void> {
    const { requestId, resourceType, request } = paused;
    // The browser takes some addresses that Node.js can't read.
    const url = URL.canParse(request.url) ? new URL(request.url) : null;
    const kept = url?.origin === this.#options.origin ? window.take(url.pathname) : undefined;
    if (kept) {
      // The page takes one byte order mark from the beginning: this one, and none of the text's own.
      const body = `77u/${Buffer.from(kept.buffer, kept.byteOffset, kept.length).toString("base64")}`;
      window.target?.send("Fetch.fulfillRequest", { requestId, responseCode: 200, body });
      return;
    }
    // The browser's viewer of PDF documents brings its own style.
    if (url && (url.origin === this.#options.direct || url.protocol === "chrome-extension:")) {
      window.target?.send("Fetch.continueRequest", { requestId });
      return;
    }
    // What a link in a PDF document names would take the page's place.
    if (resourceType === "Document" && url?.origin !== this.#options.origin) {
      window.target?.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      window.tell("away", request.url);
      return;
    }
    const asked = url && this.#options.fetch({ ...request, url, use: resourceType });
    const answer = await asked?.catch(() => null);
    if (answer)
      window.target?.send("Fetch.fulfillRequest", {
        requestId,
        responseCode: answer.status,
        responseHeaders: Object.entries(answer.headers).map(([name, value]) => ({ name, value })),
        body: Buffer.from(answer.body).toString("base64"),
      });
    else window.target?.send("Fetch.failRequest", { requestId, errorReason: "AddressUnreachable" });
  }
}
