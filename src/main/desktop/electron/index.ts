import { existsSync, mkdirSync, mkdtempSync, rmdirSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import type { Menu, MenuItemConstructorOptions, MessageBoxOptions, Notification } from "electron";
import { record } from "../../../shared/read.ts";
import { openAddresses } from "../../net/web.ts";
import { bundleOf, identify } from "../../update/bundle.ts";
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
  Sealing,
  Setting,
  Shortcuts,
  Tray,
  WindowOptions,
} from "../desktop.ts";
import { Listeners } from "../listeners.ts";
import { dropForeignLock } from "../lock.ts";
import { readPage } from "../pages.ts";
import { dropTornWrites } from "../torn.ts";
import { ElectronWindow } from "./window.ts";

type Toolkit = typeof import("electron");

const pages = "halvex-app";
/** What a window page may do beyond drawing; everything else is refused unasked. */
const permitted = new Set(["notifications", "clipboard-read", "clipboard-sanitized-write", "fullscreen"]);

const debugging = ["remote-debugging-port", "remote-debugging-pipe"];

function whyNotBegun({ code, syscall }: NodeJS.ErrnoException): string {
  if (code === "ENOSPC") return "磁盘满了。腾出一些空间，再打开它。";
  if (syscall) return `它没能在这台电脑上保存东西（${code}）。`;
  return "它的文件可能不完整。重新安装一次，再打开它。";
}

/** In a menu a single "&" would only mark the letter after it. */
const label = (text: string) => text.replaceAll("&", "&&");

const template = (items: MenuItem[]): MenuItemConstructorOptions[] =>
  items.map((item) =>
    item === "separator"
      ? { type: "separator" }
      : {
          label: label(item.label),
          sublabel: item.note,
          toolTip: item.tooltip,
          accelerator: item.keys,
          enabled: item.enabled,
          role: item.role,
          submenu: item.items && template(item.items),
          click: item.run && (() => item.run?.()),
        },
  );

/** The windows and the desktop as Electron has them, one call to one call. */
export class ElectronDesktop implements Desktop {
  readonly kind = "electron";
  readonly version = process.versions.electron ?? "";
  readonly packaged: boolean;
  readonly ready: Promise<void>;
  readonly resources: string;
  windows: readonly ElectronWindow[] = [];
  #kit: Toolkit;
  #page: string;
  #listeners = new Listeners<DesktopEvents>();
  #notices = new Set<Notification>();
  muted = false;
  /** The build of the bundle that has begun. */
  readonly #build = identify(bundleOf(process.execPath)).build;

  /** To be made before the toolkit is ready: only then can schemes be declared. */
  constructor(kit: Toolkit, setting: Setting) {
    const { app, protocol, session } = kit;
    this.#kit = kit;
    // The toolkit would show the person each error in English, with the lines of code that it came from.
    process.on("uncaughtException", (error: NodeJS.ErrnoException) => {
      console.error("[shell]", error);
      if (app.isReady()) return;
      kit.dialog.showErrorBox("Halvex Bot 打不开", whyNotBegun(error));
      app.exit(1);
    });
    // Else files named so count as folders, and an unpacked application could not be removed.
    process.noAsar = true;
    this.packaged = app.isPackaged;
    this.resources = app.isPackaged ? process.resourcesPath : setting.resources;
    const developed = URL.canParse(setting.pages);
    this.#page = developed ? new URL("index.html", setting.pages).href : `${pages}://pages/index.html`;
    // Through these any other program could work its pages, with all that the person has allowed it.
    if (app.isPackaged) for (const door of debugging) app.commandLine.removeSwitch(door);
    app.setName(setting.name);
    mkdirSync(setting.data, { recursive: true }); // the toolkit takes only a folder that is there
    app.setPath("userData", setting.data);
    protocol.registerSchemesAsPrivileged([
      {
        scheme: pages,
        privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true, codeCache: true },
      },
      ...setting.schemes.map((scheme) => ({ scheme, privileges: { standard: true, secure: true } })),
    ]);
    app.on("open-url", (event, url) => {
      event.preventDefault();
      this.#listeners.tell("link", url);
    });
    app.on("second-instance", (_event, args, _folder, more) => {
      const sent = record(more).args; // with what the other start found beside its command line
      this.#listeners.tell("again", Array.isArray(sent) ? sent.map(String) : args);
    });
    app.on("activate", () => this.#listeners.tell("activate"));
    app.on("did-become-active", () => this.#bringBack());
    app.on("window-all-closed", () => this.#listeners.tell("allClosed"));
    app.on("will-quit", () => {
      if (!app.isReady()) return; // nothing has begun that could be ended
      // What the pages stored at their end; the toolkit may end before the browser has written it.
      session.defaultSession.flushStorageData();
      this.#listeners.tell("quitting");
    });
    process.on("SIGTERM", () => app.quit()); // the default would skip what is done at the end
    this.ready = app.whenReady().then(() => {
      if (!developed) this.serve(pages, (url) => readPage(setting.pages, url));
      // The toolkit takes some addresses that Node.js can't read.
      const page = new URL(this.#page); // of a scheme whose origins are all alike to Node.js
      const own = (url: string) => {
        const { protocol, host } = URL.canParse(url) ? new URL(url) : { protocol: "", host: "" };
        return protocol === page.protocol && host === page.host;
      };
      const may = (permission: string, url: string) => permitted.has(permission) && own(url);
      session.defaultSession.setPermissionRequestHandler((_, permission, decide, { requestingUrl }) => {
        const granted = may(permission, requestingUrl);
        // The system asks the person as soon as its notices are spoken of; the first one itself would be lost.
        if (granted && permission === "notifications") kit.Notification.isSupported();
        decide(granted);
      });
      session.defaultSession.setPermissionCheckHandler((_, permission, origin) => may(permission, origin));
      // The pages' pictures of the web; a redirect comes by here again.
      const web = { urls: ["http://*/*", "https://*/*"] };
      session.defaultSession.webRequest.onBeforeRequest(web, ({ url }, decide) => {
        if (developed && own(url)) decide({});
        else
          openAddresses(URL.canParse(url) ? new URL(url).hostname : "").then(
            () => decide({}),
            () => decide({ cancel: true }),
          );
      });
    });
  }

  get downloads(): string {
    return this.#kit.app.getPath("downloads");
  }
  get dark(): boolean {
    return this.#kit.nativeTheme.shouldUseDarkColors;
  }

  on<K extends keyof DesktopEvents>(event: K, run: (...args: DesktopEvents[K]) => void): void {
    this.#listeners.on(event, run);
  }
  async claim(link?: string): Promise<boolean> {
    const { app } = this.#kit;
    dropForeignLock(app.getPath("userData"), basename(process.execPath)); // another copy may hold it
    const first = app.requestSingleInstanceLock({ args: link ? [link] : process.argv });
    if (first) dropTornWrites(app.getPath("userData"));
    // It is refused, too, where nothing can be stored: then this fails, and says so.
    else rmdirSync(mkdtempSync(join(app.getPath("userData"), "try-")));
    return first;
  }
  warm(): void {} // it runs already
  takeLinks(scheme: string): void {
    const { app } = this.#kit;
    const script = process.argv[1];
    // A development run is the toolkit's own program with our script.
    if (app.isPackaged || !script) app.setAsDefaultProtocolClient(scheme);
    else app.setAsDefaultProtocolClient(scheme, process.execPath, [resolve(script)]);
  }
  quit(): void {
    this.#kit.app.quit();
  }
  relaunch(): void {
    if (this.packaged) {
      this.#kit.app.relaunch();
      this.quit();
    } else for (const window of this.windows) window.reload();
  }

  open(options: WindowOptions): ElectronWindow {
    const { dialog, Menu } = this.#kit;
    if (this.packaged && !existsSync(process.execPath)) {
      // Moved while it runs, it finds neither its pages nor the program that draws them.
      dialog.showErrorBox("Halvex Bot 换了位置", "它要从新的位置重新打开，才能接着用。");
      setImmediate(() => this.quit());
    } else if (this.packaged && this.#build !== identify(bundleOf(process.execPath)).build) {
      // Another person of this Mac has updated it: the new pages don't suit this program.
      dialog.showErrorBox("Halvex Bot 更新过了", "它要重新打开，才能接着用。");
      setImmediate(() => this.relaunch());
    }
    const menu = (items: MenuItem[]) => Menu.buildFromTemplate(template(items));
    const window = new ElectronWindow(this.#kit, options, this.#page, menu, (one) => this.#unhideFor(one));
    this.windows = [...this.windows, window];
    window.on("closed", () => {
      this.windows = this.windows.filter((other) => other !== window);
    });
    this.#listeners.tell("opened", window);
    return window;
  }
  /** The system shows either nothing of a hidden application or all of it: so the other windows step aside. */
  #unhideFor(window: ElectronWindow): void {
    const { app, Menu } = this.#kit;
    if (process.platform !== "darwin" || !app.isHidden()) return;
    for (const other of this.windows) if (other !== window && !other.minimized) other.hide();
    Menu.sendActionToFirstResponder("unhideWithoutActivation"); // `app.show` would take the keys
  }
  #bringBack(): void {
    const aside = this.windows.filter((window) => window.aside);
    const front = this.windows.find(({ panel, focused }) => focused && !panel) ?? aside.at(-1);
    for (const window of aside) window.appear();
    if (aside.length > 0) front?.show();
  }
  async workArea(near?: Bounds): Promise<Bounds> {
    const { screen } = this.#kit;
    const display = near
      ? screen.getDisplayMatching(near)
      : screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
    return display.workArea;
  }

  answer(channel: string, run: Answering): void {
    this.#kit.ipcMain.handle(channel, (event, ...args) => {
      const from = this.windows.find(({ native }) => native.webContents === event.sender);
      if (!from || event.senderFrame !== event.sender.mainFrame)
        throw new Error("Only a window's own page may ask");
      return run(from, ...args);
    });
  }
  serve(scheme: string, run: (url: URL) => Promise<Resource | null>): void {
    this.#kit.protocol.handle(scheme, async ({ url }) => {
      const resource = await run(new URL(url));
      if (!resource) return new Response(null, { status: 404 });
      const { type, headers } = resource;
      return new Response(Buffer.from(resource.body), { headers: { "content-type": type, ...headers } });
    });
  }

  browse(url: string): Promise<void> {
    return this.#kit.shell.openExternal(url);
  }
  reveal(path: string): void {
    this.#kit.shell.showItemInFolder(path);
  }
  openFolder(path: string): void {
    void this.#kit.shell.openPath(path);
  }

  get clipboard(): Clipboard {
    const { clipboard, ClipboardItem, nativeImage } = this.#kit;
    return {
      readText: () => clipboard.readText(),
      writeText: (text) => clipboard.writeText(text),
      writePicture: async (bytes) => {
        const picture = nativeImage.createFromBuffer(Buffer.from(bytes));
        if (picture.isEmpty()) return false;
        const png = new Blob([new Uint8Array(picture.toPNG())], { type: "image/png" });
        await clipboard.write([new ClipboardItem({ "image/png": png })]);
        return true;
      },
    };
  }

  async saveDialog({ path, filter, window }: SaveOptions): Promise<string | null> {
    const options = { defaultPath: path, filters: filter && [filter] };
    const { dialog } = this.#kit;
    // The system hangs it on its window, and nobody would find it on one that is away.
    const { canceled, filePath } =
      window instanceof ElectronWindow && window.visible && !window.minimized
        ? await dialog.showSaveDialog(window.native, options)
        : await dialog.showSaveDialog(options);
    return canceled || !filePath ? null : filePath;
  }
  async ask({ message, detail, accept, decline, window }: Question): Promise<boolean> {
    const options: MessageBoxOptions = {
      message,
      detail,
      ...(decline === undefined
        ? { type: "info", buttons: [accept] }
        : { type: "question", buttons: [accept, decline], defaultId: 1, cancelId: 1 }),
    };
    const { dialog } = this.#kit;
    const { response } =
      window instanceof ElectronWindow
        ? await dialog.showMessageBox(window.native, options)
        : await dialog.showMessageBox(options);
    return response === 0;
  }
  notify({ title, body }: { title: string; body: string }, clicked = () => {}): boolean {
    const { Notification } = this.#kit;
    if (!Notification.isSupported()) return false;
    const notice = new Notification({ title, body });
    this.#notices.add(notice); // one that is collected no longer hears its click
    notice.on("click", clicked);
    notice.on("close", () => this.#notices.delete(notice));
    notice.on("show", () => {
      this.muted = false;
    });
    notice.on("failed", () => {
      this.#notices.delete(notice);
      this.muted = true;
    });
    notice.show();
    return true;
  }

  setMenu(items: MenuItem[]): void {
    const { Menu } = this.#kit;
    if (process.platform === "darwin") Menu.setApplicationMenu(Menu.buildFromTemplate(template(items)));
  }
  get dock(): Dock | null {
    const { app, nativeImage } = this.#kit;
    const { dock } = app;
    if (!dock) return null;
    return {
      setIcon: (path) => {
        const picture = nativeImage.createFromPath(path);
        if (!picture.isEmpty()) dock.setIcon(picture);
      },
      setBadge: (text) => dock.setBadge(text),
      hide: () => dock.hide(),
    };
  }
  addTray(icon: Bitmap, clicked: () => void): Tray {
    const kit = this.#kit;
    const { nativeImage, Tray } = kit;
    const picture = nativeImage.createFromBitmap(Buffer.from(icon.pixels), {
      width: icon.width,
      height: icon.height,
      scaleFactor: icon.scale,
    });
    picture.setTemplateImage(icon.template === true);
    const tray = new Tray(picture);
    tray.on("click", clicked);
    tray.on("right-click", clicked);
    let menu: Menu; // one that is collected no longer hears what is chosen
    return {
      setTitle: (text) => tray.setTitle(text, { fontType: "monospacedDigit" }),
      setTooltip: (text) => tray.setToolTip(text),
      popUp: (items) => {
        menu = kit.Menu.buildFromTemplate(template(items));
        tray.popUpContextMenu(menu);
      },
      remove: () => tray.destroy(),
    };
  }
  get shortcuts(): Shortcuts {
    const { globalShortcut } = this.#kit;
    return {
      register: (keys, run) => {
        try {
          return globalShortcut.register(keys, run) ? "registered" : "taken";
        } catch {
          return "invalid";
        }
      },
      unregister: (keys) => globalShortcut.unregister(keys),
      unregisterAll: () => globalShortcut.unregisterAll(),
    };
  }
  get loginItem(): LoginItem {
    const { app } = this.#kit;
    return {
      set: (on) => app.setLoginItemSettings({ openAtLogin: on }),
      get barred() {
        return app.getLoginItemSettings().status === "requires-approval";
      },
      get opened() {
        return app.getLoginItemSettings().wasOpenedAtLogin;
      },
    };
  }

  get sealing(): Sealing | null {
    const { safeStorage } = this.#kit;
    if (!safeStorage.isEncryptionAvailable()) return null;
    return {
      seal: (text) => safeStorage.encryptString(text),
      unseal: (sealed) => safeStorage.decryptString(Buffer.from(sealed)),
    };
  }
  get touchId(): Desktop["touchId"] {
    const { systemPreferences } = this.#kit;
    if (process.platform !== "darwin" || !systemPreferences.canPromptTouchID()) return null;
    return (reason) =>
      systemPreferences.promptTouchID(reason).then(
        () => true,
        () => false,
      );
  }
  get mayRecordScreen(): boolean {
    const { systemPreferences } = this.#kit;
    return process.platform === "darwin" && systemPreferences.getMediaAccessStatus("screen") === "granted";
  }
  proxyFor(url: string): Promise<string> {
    return this.#kit.session.defaultSession.resolveProxy(url);
  }
}

export const startElectron = async (setting: Setting): Promise<Desktop> =>
  new ElectronDesktop(await import("electron"), setting);
