import { spawn } from "node:child_process";
import { existsSync, mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join, parse } from "node:path";
import { dialer } from "../../net/dial.ts";
import { createFetch } from "../../net/fetch.ts";
import { openWeb } from "../../net/web.ts";
import type {
  Answering,
  Bitmap,
  Bounds,
  Clipboard,
  Desktop,
  DesktopEvents,
  Dock,
  LoginItem,
  MenuItem,
  Question,
  Resource,
  SaveOptions,
  Setting,
  Shortcuts,
  Tray,
  WindowOptions,
} from "../desktop.ts";
import { Listeners } from "../listeners.ts";
import { readPage } from "../pages.ts";
import { Browser, type PageAnswer, type PageRequest } from "./browser.ts";
import { claim } from "./claim.ts";
import { environmentProxy, fetchOutside } from "./outside.ts";
import { openStage } from "./remote.ts";
import { emptyStage } from "./stage.ts";
import { ChromiumWindow } from "./window.ts";

interface ChromiumSetting extends Setting {
  /** The path of Chrome or Chromium. */
  program: string;
  headless: boolean;
  /** Pages take this computer for a Mac. */
  asMac: boolean;
  /** Somebody plays the person: dialogs wait for their answer, and nothing leaves the application. */
  staged: boolean;
}

const answered = (status: number, { type, body, headers }: Resource): PageAnswer => ({
  status,
  headers: { "content-type": type, ...headers },
  body,
});

/** A free name beside those that stand there already: nothing is written over unasked. */
function freePath(path: string): string {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let n = 2; existsSync(free); n++) free = join(dir, `${name} ${n}${ext}`);
  return free;
}

const opener = { darwin: "open", win32: "explorer" }[process.platform as string] ?? "xdg-open";

/** Real windows on any machine that has Chrome or Chromium; the rest of a desktop as plain data. */
export class ChromiumDesktop implements Desktop {
  readonly kind = "chromium";
  readonly packaged = false;
  readonly ready = Promise.resolve();
  readonly downloads = join(homedir(), "Downloads");
  readonly resources: string;
  readonly dark = false;
  readonly sealing = null;
  readonly touchId = null;
  readonly mayRecordScreen = false;
  readonly stage = emptyStage();
  readonly browser: Browser;
  windows: readonly ChromiumWindow[] = [];
  #setting: ChromiumSetting;
  #listeners = new Listeners<DesktopEvents>();
  #requests = new Map<string, Answering>();
  #schemes = new Map<string, (url: URL) => Promise<Resource | null>>();
  #web = createFetch(openWeb(dialer((url) => this.proxyFor(url))));
  #quitting = false;
  #listening = () => {};
  /** Further starts wait for whoever is to hear of them. */
  #heard = new Promise<void>((done) => {
    this.#listening = done;
  });

  constructor(setting: ChromiumSetting) {
    this.#setting = setting;
    this.resources = setting.resources;
    const direct = URL.canParse(setting.pages) ? new URL(setting.pages).origin : undefined;
    this.browser = new Browser({
      program: setting.program,
      profile: join(setting.data, "browser"),
      headless: setting.headless,
      asMac: setting.asMac,
      origin: direct ?? "https://halvex.bot.internal",
      direct,
      request: (from, channel, args) => this.#requests.get(channel)?.(from, ...args),
      fetch: (request) => this.#fetch(request),
    });
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.once(signal, () => this.quit());
  }

  get version(): string {
    return this.browser.version;
  }

  on<K extends keyof DesktopEvents>(event: K, run: (...args: DesktopEvents[K]) => void): void {
    this.#listeners.on(event, run);
    if (event === "again") this.#listening();
  }

  tell<K extends keyof DesktopEvents>(event: K, ...args: DesktopEvents[K]): void {
    this.#listeners.tell(event, ...args);
  }

  /** Where nothing can be stored the browser shows no window either: all that is left is to say so. */
  claim(link?: string): Promise<boolean> {
    const { data } = this.#setting;
    const again = (args: string[]) => this.#heard.then(() => this.tell("again", args));
    return claim(data, link ? [link] : process.argv.slice(2), again).catch((error: Error) => {
      console.error(`没能在 ${data} 里保存东西，打不开：${error.message}`);
      process.exit(1);
    });
  }

  warm(): void {
    this.browser.warm();
  }

  takeLinks(scheme: string): void {
    this.stage.schemes.push(scheme);
  }

  async quit(): Promise<void> {
    if (this.#quitting) return;
    this.#quitting = true;
    this.tell("quitting");
    await this.browser.stop();
    process.exit();
  }

  relaunch(): void {
    for (const window of this.windows) window.reload();
  }

  open(options: WindowOptions): ChromiumWindow {
    const window = new ChromiumWindow(options, (shown) => {
      this.browser.show(shown).catch((error: Error) => {
        if (this.#quitting) return;
        console.error("[window]", error.message);
        process.exitCode = 1;
      });
    });
    this.windows = [...this.windows, window];
    window.on("closed", () => {
      this.windows = this.windows.filter((other) => other !== window);
      queueMicrotask(() => {
        if (this.windows.length === 0 && !this.#quitting) this.tell("allClosed");
      });
    });
    this.tell("opened", window);
    return window;
  }

  workArea(): Promise<Bounds> {
    return this.browser.workArea();
  }

  answer(channel: string, run: Answering): void {
    this.#requests.set(channel, run);
  }

  serve(scheme: string, run: (url: URL) => Promise<Resource | null>): void {
    this.#schemes.set(`${scheme}:`, run);
  }

  async #fetch(request: PageRequest): Promise<PageAnswer | null> {
    const { url } = request;
    const serve = this.#schemes.get(url.protocol);
    if (serve) {
      const resource = await serve(url);
      return resource ? answered(200, resource) : answered(404, { type: "text/plain", body: Buffer.of() });
    }
    if (url.origin !== this.browser.origin) return fetchOutside(this.#web, request);
    // The icon of a window is its page's.
    const page =
      url.pathname === "/favicon.ico"
        ? await readPage(this.resources, new URL("/icon.png", url))
        : await readPage(this.#setting.pages, url);
    if (page) return answered(200, page);
    return answered(404, { type: "text/plain", body: Buffer.from("There is no such page.") });
  }

  async browse(url: string): Promise<void> {
    this.stage.browsed.push(url);
    this.#run(url);
  }

  reveal(path: string): void {
    this.stage.revealed.push(path);
    this.#run(dirname(path));
  }

  openFolder(path: string): void {
    this.stage.revealed.push(path);
    this.#run(path);
  }

  /** Hands one address or path to the system's own opener, never as part of a command line. */
  #run(what: string): void {
    if (this.#setting.staged || this.#setting.headless) return;
    const child = spawn(opener, [what], { detached: true, stdio: "ignore" });
    child.on("error", () => console.error(`[desktop] ${opener} is missing`));
    child.unref();
  }

  readonly clipboard: Clipboard = {
    readText: () => this.browser.inPage<string>("navigator.clipboard.readText()"),
    writeText: async (text) => {
      await this.browser.inPage(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
    },
    writePicture: (bytes) =>
      this.browser.inPage<boolean>(`(async () => {
      const bytes = Uint8Array.from(atob("${Buffer.from(bytes).toString("base64")}"), (one) => one.charCodeAt(0));
      const picture = await createImageBitmap(new Blob([bytes])).catch(() => null);
      if (!picture) return false;
      const canvas = new OffscreenCanvas(picture.width, picture.height);
      canvas.getContext("2d").drawImage(picture, 0, 0);
      const png = await canvas.convertToBlob({ type: "image/png" });
      await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
      return true;
    })()`),
  };

  async saveDialog(options: SaveOptions): Promise<string | null> {
    if (this.#setting.staged) {
      const { path, filter } = options;
      return (await this.#dialog("save", { path, filter })) as string | null;
    }
    mkdirSync(dirname(options.path), { recursive: true });
    return freePath(options.path);
  }

  async ask({ message, detail, accept, decline }: Question): Promise<boolean> {
    if (this.#setting.staged)
      return (await this.#dialog("question", { message, detail, accept, decline })) === true;
    if (this.#setting.headless) return false;
    const text = [message, detail].filter(Boolean).join("\n\n");
    // Who closes the window has not accepted.
    const show = decline === undefined ? "alert" : "confirm";
    return this.browser.inPage<boolean>(`${show}(${JSON.stringify(text)})`).catch(() => false);
  }

  #dialog(kind: "save" | "question", options: object): Promise<unknown> {
    return new Promise((done) => {
      const dialog = {
        kind,
        options,
        answer: (value: unknown) => {
          this.stage.dialogs = this.stage.dialogs.filter((other) => other !== dialog);
          done(value);
        },
      };
      this.stage.dialogs.push(dialog);
    });
  }

  readonly muted = false;
  notify(notice: { title: string; body: string }, clicked = () => {}): boolean {
    this.stage.notices.push({ ...notice, clicked });
    return this.#setting.staged;
  }

  setMenu(items: MenuItem[]): void {
    this.stage.menu = items;
  }

  readonly dock: Dock = {
    setIcon: (path) => {
      this.stage.dock.icon = path;
    },
    setBadge: (text) => {
      this.stage.dock.badge = text;
    },
    hide: () => {
      this.stage.dock.hidden = true;
    },
  };

  addTray(_icon: Bitmap, clicked: () => void): Tray {
    const tray = { title: "", tooltip: "", clicked };
    this.stage.trays.push(tray);
    return {
      setTitle: (text) => {
        tray.title = text;
      },
      setTooltip: (text) => {
        tray.tooltip = text;
      },
      popUp: (items) => {
        this.stage.popUp = items;
      },
      remove: () => {
        this.stage.trays = this.stage.trays.filter((other) => other !== tray);
      },
    };
  }

  readonly shortcuts: Shortcuts = {
    register: (keys, run) => {
      if (keys in this.stage.shortcuts) return "taken";
      this.stage.shortcuts[keys] = run;
      return "registered";
    },
    unregister: (keys) => {
      delete this.stage.shortcuts[keys];
    },
    unregisterAll: () => {
      this.stage.shortcuts = {};
    },
  };

  readonly loginItem: LoginItem = {
    set: (on) => {
      this.stage.opensAtLogin = on;
    },
    barred: false,
    opened: false,
  };

  async proxyFor(url: string): Promise<string> {
    return environmentProxy(url);
  }
}

export function startChromium(setting: Setting, environment: NodeJS.ProcessEnv): Desktop {
  const staged = environment.HALVEX_STAGED === "1" && process.send !== undefined;
  const desktop = new ChromiumDesktop({
    ...setting,
    program: environment.HALVEX_BROWSER || "chromium",
    headless: environment.HALVEX_HEADLESS === "1",
    asMac: environment.HALVEX_PLATFORM === "darwin",
    staged,
  });
  if (staged) {
    process.on("message", openStage(desktop, (answer) => process.send?.(answer)) as (asked: unknown) => void);
    process.once("disconnect", () => desktop.quit());
  }
  return desktop;
}
