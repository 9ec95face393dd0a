// Plays Electron as a Mac runs it, as far as the shell asks for it, and refuses what a Mac refuses: most before it is
// ready, all of a window that was closed, a question in a window that nobody sees, and notices before the person has
// agreed. `told` holds what the shell asked of it, `person` is whoever sits before the Mac.
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";

export const told = [];
const listeners = new Set();
const tell = (name, more = {}) => {
  const one = { name, ...more };
  told.push(one);
  for (const listener of listeners) listener(one);
};
export const onTold = (listener) => listeners.add(listener);

const nothing = () => {};
/** What goes between the shell and its pages is copied: no function gets through. */
const copy = (value) => structuredClone(value);
/** It reads only whole numbers. */
const whole = (bounds) => {
  if (Object.values(bounds).every((value) => typeof value !== "number" || Number.isInteger(value)))
    return bounds;
  throw new TypeError("Error processing argument at index 0, conversion failure");
};
let isReady = false;
const needsReady = (name) => {
  if (!isReady) throw new Error(`${name} cannot be used before the app is ready`);
};

/** Every member asks first whether it may be used now. */
const guarded = (object, check, free = []) =>
  new Proxy(object, {
    get(target, key) {
      if (typeof key === "string" && !free.includes(key)) check();
      const value = Reflect.get(target, key, target);
      return typeof value === "function" ? value.bind(target) : value;
    },
  });
const afterReady = (name, object) => guarded(object, () => needsReady(name));

/** What answers for each scheme of the application's own. */
const schemes = new Map();
const windows = [];
/** The window that the person is in. */
let front = null;
const moveTo = (window) => {
  const before = front;
  if (before === window) return;
  front = window;
  before?.emit("blur");
  window?.emit("focus");
};
/** The menu bar is this application's. */
let active = false;
const comeForward = () => {
  if (active) return;
  active = true;
  app.emit("did-become-active", {});
};
/** By ⌘H: nothing of it can be seen, and what is ordered in then comes with the rest. */
let hidden = false;
const hide = () => {
  hidden = true;
  active = false;
  moveTo(null);
};
const unhide = () => {
  hidden = false;
};
let quits = false;

export const app = Object.assign(new EventEmitter(), {
  isPackaged: false,
  isReady: () => isReady,
  paths: { downloads: "/Users/person/Downloads" },
  setName: nothing,
  commandLine: { removeSwitch: (name) => tell("closes", { door: name }) },
  setPath(name, path) {
    if (!existsSync(path)) throw new Error(`Failed to set path ${path}`);
    app.paths[name] = path;
  },
  getPath: (name) => app.paths[name],
  whenReady: () => new Promise((done) => (isReady ? done() : app.once("ready", done))),
  requestSingleInstanceLock(more) {
    tell("claims", more);
    return !process.env.HALVEX_OTHER_COPY;
  },
  isHidden: () => hidden,
  hide,
  show: unhide,
  setAsDefaultProtocolClient: (scheme) => tell("takes links", { scheme }),
  getLoginItemSettings: () => ({ wasOpenedAtLogin: false, status: "not-registered" }),
  setLoginItemSettings: nothing,
  dock: {
    setIcon: nothing,
    hide: nothing,
    setBadge: (text) => leave === "granted" && tell("badge", { text }),
  },
  exit: (code) => tell("exit", { code }),
  relaunch: () => tell("relaunch"),
  quit() {
    if (quits) return;
    quits = true;
    app.emit("before-quit", {});
    for (const window of [...windows]) window.close();
    app.emit("will-quit", {});
    tell("quit");
  },
});

export class BrowserWindow extends EventEmitter {
  #state = { shown: false, minimised: false, above: false, loading: false, document: false, closed: false };
  constructor(options) {
    super();
    needsReady("BrowserWindow");
    const state = this.#state;
    const destroyed = () => {
      if (state.closed) throw new Error("Object has been destroyed");
    };
    this.options = options;
    this.bounds = { x: 0, y: 25, width: 800, height: 600, ...whole(options) };
    this.state = state;
    this.url = "about:blank";
    const contents = Object.assign(new EventEmitter(), {
      send: (channel, value) => tell("push", { channel, value: copy(value) }),
      // The first counts the documents within the page, too.
      isLoading: () => state.loading || state.document,
      isLoadingMainFrame: () => state.loading,
      setWindowOpenHandler: nothing,
      isDevToolsOpened: () => false,
      getURL: () => this.url,
      reload() {
        if (state.ending) throw new Error("A page can't be loaded while its end is told");
        tell("reload");
      },
    });
    contents.mainFrame = contents;
    this.webContents = guarded(contents, destroyed);
    this.self = guarded(this, destroyed, ["isDestroyed", "state"]);
    windows.push(this.self);
    // biome-ignore lint/correctness/noConstructorReturn: a closed window refuses everything
    return this.self;
  }
  async loadURL(url) {
    this.url = url;
    this.state.loading = true;
    const { status } = await schemes.get(new URL(url).protocol)({ url });
    if (status !== 200) throw new Error(`ERR_FAILED (-2) loading '${url}'`);
    setImmediate(() => {
      if (this.state.closed) return;
      this.emit("ready-to-show");
      this.state.loading = false;
      this.webContents.emit("did-finish-load");
    });
  }
  /** Whatever takes the keys brings a hidden application back, but only a panel leaves the menu bar to another one. */
  show() {
    unhide();
    this.state.shown = true;
    this.state.minimised = false;
    this.#take(this.options.type !== "panel");
  }
  focus() {
    if (this.isVisible()) this.#take(false);
  }
  #take(activates) {
    tell("show", { title: this.options.title, activates });
    if (activates) comeForward();
    moveTo(this);
  }
  showInactive() {
    this.state.shown = true;
  }
  hide() {
    this.state.shown = false;
    if (front === this) moveTo(null);
  }
  minimize() {
    this.state.minimised = true;
    if (front === this) moveTo(null);
  }
  /** Once it is up it stands as high as it did before, whatever it was told on the way. */
  restore() {
    const { above } = this.state;
    this.state.minimised = false;
    setImmediate(() => {
      this.state.above = above;
      this.emit("restore");
    });
  }
  close() {
    if (this.state.closed) return;
    this.state.closed = true;
    windows.splice(windows.indexOf(this.self), 1);
    this.emit("closed");
    if (front === this) moveTo(null);
    if (windows.length === 0 && !quits) app.emit("window-all-closed");
  }
  isDestroyed = () => this.state.closed;
  getURL = () => this.url;
  isVisible = () => !hidden && this.state.shown && !this.state.minimised;
  isMinimized = () => this.state.minimised;
  isFocused = () => front === this && !this.state.asks;
  isMaximized = () => false;
  isFullScreen = () => false;
  getBounds = () => this.bounds;
  getMinimumSize = () => [0, 0];
  setBounds(bounds) {
    this.bounds = { ...this.bounds, ...whole(bounds) };
  }
  setMinimumSize = (...size) => void whole(size);
  setAlwaysOnTop(on) {
    this.state.above = on;
  }
  setVisibleOnAllWorkspaces = nothing;
  setIgnoreMouseEvents = nothing;
}

/**
 * The system hangs a dialog on its window: on one that is not to be seen nobody ever answers it. It takes the keys, of
 * which the window isn't told.
 */
const asked = (name, cancelled) => (window, options) => {
  const seen = options === undefined || window.isVisible();
  const { state } = options ? window : {};
  return new Promise((done) => {
    tell(name, { message: (options ?? window).message, over: options && window.getURL(), seen });
    if (state) state.asks = true;
    person.answer = (answer) => {
      if (state) state.asks = false;
      done({ ...cancelled, ...answer });
    };
    if (!seen) person.answer = nothing;
  });
};
export const dialog = guarded(
  {
    showMessageBox: asked("question", { response: 1 }),
    showSaveDialog: asked("save dialog", { canceled: true, filePath: "" }),
    showErrorBox: (title) => tell("error", { title }),
  },
  () => needsReady("dialog"),
  ["showErrorBox"],
);

/** The person is asked for it when notices are first spoken of, and what is shown before the answer is lost. */
let leave = "none";
const askLeave = () => {
  if (leave !== "none") return;
  leave = "asked";
  tell("asks to notify");
};
export class Notification extends EventEmitter {
  static isSupported() {
    askLeave();
    return true;
  }
  constructor(options) {
    super();
    needsReady("Notification");
    askLeave();
    this.options = options;
  }
  show() {
    if (leave === "granted") tell("notice", this.options);
    this.emit(leave === "granted" ? "show" : "failed", {});
  }
}

const handlers = { request: nothing, answers: new Map() };
const own = {
  setPermissionRequestHandler: (run) => {
    handlers.request = run;
  },
  setPermissionCheckHandler: nothing,
  webRequest: { onBeforeRequest: nothing },
  resolveProxy: async () => "DIRECT",
  flushStorageData: nothing,
};
export const session = {
  get defaultSession() {
    needsReady("Session");
    return own;
  },
};

const shortcuts = new Map();
export const globalShortcut = afterReady("globalShortcut", {
  register(keys, run) {
    shortcuts.set(keys, run);
    return true;
  },
  unregister: nothing,
  unregisterAll: nothing,
});
const display = { workArea: { x: 0, y: 25, width: 1440, height: 800 } };
export const screen = afterReady("screen", {
  getCursorScreenPoint: () => ({ x: 0, y: 0 }),
  getDisplayNearestPoint: () => display,
  getDisplayMatching: (bounds) => whole(bounds) && display,
});
export const safeStorage = {
  isEncryptionAvailable: () => isReady,
  encryptString: (text) => Buffer.from(`v10${text}`),
  decryptString: (sealed) => String(sealed).slice(3),
};

/** As the menu shows them: a single "&" marks the letter after it, and is not seen. */
const labels = (items) =>
  items.flatMap(({ label = "", submenu = [], click }) => [
    { label: label.replace(/&(.)/g, "$1"), click },
    ...labels(submenu),
  ]);
let menus = [];
export const Menu = {
  sendActionToFirstResponder(action) {
    if (action === "unhideWithoutActivation") unhide();
  },
  buildFromTemplate: (items) => ({ items: labels(items), popup: nothing }),
  setApplicationMenu({ items }) {
    menus = items;
  },
};
export class Tray extends EventEmitter {
  constructor() {
    super();
    needsReady("Tray");
    person.clickTray = () => this.emit("click");
  }
  popUpContextMenu = ({ items }) => tell("menu", { labels: items.map(({ label }) => label) });
  setTitle = nothing;
  setToolTip = nothing;
  destroy = nothing;
}

const picture = { isEmpty: () => false, setTemplateImage: nothing, toPNG: () => Buffer.alloc(1) };
export const nativeImage = {
  createFromPath: () => picture,
  createFromBitmap: () => picture,
  createFromBuffer: () => picture,
};
export const nativeTheme = { shouldUseDarkColors: false };
export const protocol = {
  registerSchemesAsPrivileged() {
    if (isReady) throw new Error("protocol.registerSchemesAsPrivileged should be called before app is ready");
  },
  handle(scheme, run) {
    needsReady("protocol");
    schemes.set(`${scheme}:`, run);
  },
};
export const ipcMain = { handle: (channel, run) => handlers.answers.set(channel, run) };
export const shell = { openExternal: async () => {}, showItemInFolder: nothing, openPath: async () => "" };
export const clipboard = { readText: async () => "", writeText: async () => {}, write: async () => {} };
export class ClipboardItem {}
export const systemPreferences = { canPromptTouchID: () => false, getMediaAccessStatus: () => "denied" };

export const person = {
  /** Opens the application, with a link where there is one: that comes before the application is ready. */
  open(link) {
    if (link) this.followLink(link);
    isReady = true;
    comeForward();
    app.emit("ready");
  },
  followLink: (link) => app.emit("open-url", { preventDefault: nothing }, link),
  choose: (label) => menus.find((item) => item.label === label).click(),
  clickTray: nothing,
  press: (keys) => shortcuts.get(keys)(),
  hideApp: hide,
  /** Turns to another application. */
  leave() {
    active = false;
    moveTo(null);
  },
  /** What wasn't ordered out comes back; where nothing else can be seen, the system takes a window out of the Dock. */
  clickDock() {
    unhide();
    comeForward();
    const up = windows.filter(({ state }) => state.shown);
    if (!up.some((window) => window.isVisible())) up.at(-1)?.restore();
    app.emit("activate", {}, up.length > 0);
  },
  /** The titles of all windows that can be seen. */
  seen: () => windows.filter((window) => window.isVisible()).map(({ options }) => options.title),
  /** Of those that stand above other applications' windows. */
  seenAbove: () =>
    windows.filter((window) => window.isVisible() && window.state.above).map(({ options }) => options.title),
  /** Answers the dialog that came last. */
  answer: nothing,
  letNotify(yes) {
    leave = yes ? "granted" : "refused";
  },
  minimise: () => windows[0].minimize(),
  closeWindow: () => windows[0].close(),
  /** The first window's page ends by itself. */
  crashPage() {
    const [{ state, webContents }] = windows;
    state.ending = true;
    webContents.emit("render-process-gone", {}, { reason: "crashed" });
    state.ending = false;
  },
  /** A document within the page begins to load, or has loaded. */
  loadDocument(on) {
    windows[0].state.document = on;
  },
  quit: () => app.quit(),
};

/** The first window's page, which asks through its host and the web's own functions. */
export const page = {
  ask: async (channel, ...args) =>
    copy(
      await handlers.answers.get(channel)(
        { sender: windows[0].webContents, senderFrame: windows[0].webContents.mainFrame },
        ...copy(args),
      ),
    ),
  askPermission: (permission, requestingUrl = windows[0].getURL()) =>
    new Promise((done) => {
      handlers.request({}, permission, done, { requestingUrl });
    }),
};
