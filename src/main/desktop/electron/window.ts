/*
 * Puts an Electron window behind the `Window` interface. The constructor builds the native window
 * hidden and turns its events into those of `WindowEvents`, which `on` subscribes to; the methods
 * and getters work on the native window directly. It shows no page until `load` is called, and a
 * page that tries to open or go to another address is refused, with `away` told instead. Once the
 * native window is destroyed its methods throw, so late events and `push` look at `closed` first.
 */
import { basename } from "node:path";
import { fileURLToPath } from "node:url";
import type { BrowserWindow, ContextMenuParams, Menu } from "electron";
import type { Bounds, MenuItem, Size, Spot, Window, WindowEvents, WindowOptions } from "../desktop.ts";
import { Listeners } from "../listeners.ts";
import { escapeScript } from "../pages.ts";

/**
 * Only the type: the module itself is handed to the constructor.
 */
type Toolkit = typeof import("electron");

/**
 * Spread after the general options, so this clear background wins over `options.background`.
 */
const panel = {
  frame: false,
  transparent: true,
  backgroundColor: "#00000000",
  resizable: false,
  minimizable: false,
  maximizable: false,
  fullscreenable: false,
  skipTaskbar: true,
  hasShadow: false,
  type: "panel",
} as const;

const framed = { titleBarStyle: "hiddenInset", trafficLightPosition: { x: 16, y: 16 } } as const;

/** Runs in the page: reads what stands behind one of its own addresses. */
const readBlob = `(url) => fetch(url).then((answer) => answer.blob()).then((blob) => new Promise((done) => {
  const reader = new FileReader();
  reader.onload = () => done(reader.result);
  reader.readAsDataURL(blob);
}))`;

export class ElectronWindow implements Window {
  readonly native: BrowserWindow;
  #listeners = new Listeners<WindowEvents>();
  readonly panel: boolean;
  #page: string;
  #floats: boolean;
  #unhide: () => void;
  /** Hidden, though the person did not ask for it: it comes back once they turn to the application. */
  aside = false;

  constructor(
    { BrowserWindow, screen }: Toolkit,
    options: WindowOptions,
    page: string,
    menu: (items: MenuItem[]) => Menu,
    /** Lets this window alone be seen where the person has hidden the application. */
    unhide: (window: ElectronWindow) => void,
  ) {
    this.#page = page;
    this.panel = options.panel === true;
    // Agrees with the `setAlwaysOnTop` below, so that a restore before any call of `float` keeps a
    // panel on top.
    this.#floats = this.panel;
    this.#unhide = () => unhide(this);
    // "full" means the display that holds the mouse pointer, less what the menu bar and the dock
    // take of it.
    const bounds =
      options.bounds === "full"
        ? screen.getDisplayNearestPoint(screen.getCursorScreenPoint()).workArea
        : options.bounds;
    // Stays hidden until `show` or `appear`. Later spreads override earlier keys; on other systems
    // than macOS an ordinary window spreads `false`, which adds nothing.
    this.native = new BrowserWindow({
      ...bounds,
      show: false,
      title: options.title,
      icon: options.icon,
      minWidth: options.minimum?.width,
      minHeight: options.minimum?.height,
      backgroundColor: options.background,
      ...(options.panel ? panel : process.platform === "darwin" && framed),
      webPreferences: {
        preload: fileURLToPath(new URL("preload.cjs", import.meta.url)),
        contextIsolation: true,
        sandbox: true,
        nodeIntegration: false,
        // The pages open none; a document that they show could ask there in the application's name.
        disableDialogs: true,
        plugins: options.documents === true,
      },
    });
    if (options.panel) {
      // Keeps `options.title`; the page's own title would replace it otherwise.
      this.native.on("page-title-updated", (event) => event.preventDefault());
      this.native.setAlwaysOnTop(true, "floating");
      // Without the second one the toolkit takes the whole application out of the dock.
      this.native.setVisibleOnAllWorkspaces(true, {
        visibleOnFullScreen: true,
        skipTransformProcessType: true,
      });
    }
    // A window that closes still loses the focus, when nothing can be asked of it any more.
    const tell = (event: "ready" | "focus" | "blur" | "loaded" | "crashed") => {
      if (!this.closed) this.#listeners.tell(event);
    };
    this.native.on("ready-to-show", () => tell("ready"));
    this.native.on("focus", () => tell("focus"));
    this.native.on("blur", () => tell("blur"));
    // Goes past `tell`: the window is destroyed by now, so the check there would swallow this
    // event.
    this.native.on("closed", () => this.#listeners.tell("closed"));
    // Out of the dock it comes as high as it was before, whatever was said meanwhile.
    this.native.on("restore", () => this.float(this.#floats));
    const contents = this.native.webContents;
    contents.on("did-finish-load", () => tell("loaded"));
    // While it still tells of the end of a page, the toolkit can't load it again.
    contents.on("render-process-gone", () => void setImmediate(tell, "crashed"));
    // Tells the address and lets no second window come up, whatever the page asked for.
    contents.setWindowOpenHandler(({ url }) => {
      this.#listeners.tell("away", url);
      return { action: "deny" };
    });
    contents.on("will-navigate", (event) => {
      // The page may load its own address again, as a reload from within does. `load` isn't
      // stopped here, since the toolkit raises this event only for navigation that the page or the
      // person starts.
      if (event.url === contents.getURL()) return;
      event.preventDefault();
      this.#listeners.tell("away", event.url);
    });
    // Only listens: the event isn't prevented, so the page still gets the key. Key releases don't
    // count.
    contents.on("before-input-event", (_, { type, key }) => {
      if (type !== "keyDown") return;
      this.#listeners.tell("key");
      // A document that the page shows keeps its keys to itself.
      const { focusedFrame, mainFrame } = contents;
      // With the focus in an embedded frame, the main page would never hear of the Escape. The
      // script takes the focus off that frame and raises the key again on the page's body.
      if (key === "Escape" && focusedFrame && focusedFrame !== mainFrame)
        void mainFrame.executeJavaScript(escapeScript);
    });
    contents.on("ipc-message", (_, name) => name === "written" && this.#listeners.tell("key"));
    contents.on("context-menu", (_, clicked) =>
      this.#listeners.tell("contextMenu", this.#spot(clicked, menu)),
    );
  }

  /**
   * Turns the toolkit's account of a click into a `Spot`. Its functions keep hold of the page and
   * the click, so they are of use only while this window lives.
   */
  #spot(clicked: ContextMenuParams, menu: (items: MenuItem[]) => Menu): Spot {
    const contents = this.native.webContents;
    const { mediaType, editFlags } = clicked;
    return {
      link: clicked.linkURL,
      media: mediaType === "image" || mediaType === "video" ? mediaType : null,
      source: clicked.srcURL,
      alt: clicked.altText,
      title: clicked.titleText,
      selection: clicked.selectionText,
      editable: clicked.isEditable,
      can: {
        undo: editFlags.canUndo,
        redo: editFlags.canRedo,
        cut: editFlags.canCut,
        copy: editFlags.canCopy,
        paste: editFlags.canPaste,
        selectAll: editFlags.canSelectAll,
      },
      misspelt: clicked.misspelledWord,
      suggestions: clicked.dictionarySuggestions,
      // Goes by position: it copies the picture that lies there when it is called.
      copyPicture: () => contents.copyImageAt(clicked.x, clicked.y),
      correct: (word) => contents.replaceMisspelling(word),
      learn: (word) => contents.session.addWordToSpellCheckerDictionary(word),
      // `JSON.stringify` makes the address a quoted literal, so quotes in it can't end the string
      // early. The promise gives the content as a data URL.
      read: (blob) => contents.executeJavaScript(`(${readBlob})(${JSON.stringify(blob)})`),
      // The click may come with a null frame, where the menu's options want the field left
      // undefined.
      popUp: (items) => menu(items).popup({ window: this.native, frame: clicked.frame ?? undefined }),
    };
  }

  get closed(): boolean {
    return this.native.isDestroyed();
  }
  get loading(): boolean {
    return this.native.webContents.isLoadingMainFrame(); // a document within the page may load later
  }
  get visible(): boolean {
    return this.native.isVisible();
  }
  get focused(): boolean {
    return this.native.isFocused();
  }
  get minimized(): boolean {
    return this.native.isMinimized();
  }
  get maximized(): boolean {
    return this.native.isMaximized();
  }
  get fullScreen(): boolean {
    return this.native.isFullScreen();
  }
  get inspected(): boolean {
    return this.native.webContents.isDevToolsOpened();
  }
  get bounds(): Bounds {
    return this.native.getBounds();
  }
  get minimum(): Size {
    // The toolkit types this as a plain list of numbers, so the defaults stand in for entries that
    // the type can't promise.
    const [width = 0, height = 0] = this.native.getMinimumSize();
    return { width, height };
  }

  on<K extends keyof WindowEvents>(event: K, run: (...args: WindowEvents[K]) => void): void {
    this.#listeners.on(event, run);
  }
  /**
   * Replaces the whole query of the page's address: `{ a: "1 2" }` gives `?a=1+2`, and no argument
   * leaves none. It returns at once; a failed load is only logged, so callers learn of success by
   * `loaded`.
   */
  load(query: Record<string, string> = {}): void {
    const url = new URL(this.#page);
    url.search = new URLSearchParams(query).toString();
    this.native.loadURL(url.href).catch((error: Error) => console.error("[window]", error.message));
  }
  reload(): void {
    this.native.webContents.reload();
  }
  push(channel: string, value?: unknown): void {
    // Messages for a window that has closed are dropped, as sending would throw.
    if (!this.closed) this.native.webContents.send(channel, value);
  }
  show(): void {
    if (this.panel) this.#unhide(); // it takes the keys, and leaves the person where they are
    this.aside = false;
    this.native.show();
  }
  /**
   * Shows the window without giving it the focus. Unlike `show`, it calls `#unhide` for ordinary
   * windows too.
   */
  appear(): void {
    this.#unhide();
    this.aside = false;
    this.native.showInactive();
  }
  /**
   * Marks an ordinary window as `aside`, but never a panel. `show` and `appear` take the mark off
   * again.
   */
  hide(): void {
    this.aside = !this.panel;
    this.native.hide();
  }
  minimize(): void {
    this.native.minimize();
  }
  maximize(): void {
    this.native.maximize();
  }
  restore(): void {
    this.native.restore();
  }
  close(): void {
    this.native.close();
  }
  /**
   * Fields left out keep their present values, so `{ x: 0 }` moves the window without resizing it.
   */
  move(bounds: Partial<Bounds>, { animated = false } = {}): void {
    this.native.setBounds(bounds, animated);
  }
  setMinimum({ width, height }: Size): void {
    this.native.setMinimumSize(width, height);
  }
  /**
   * Remembers the wish besides applying it, because the `restore` handler applies it once more: a
   * `float(false)` said while minimized still holds afterwards.
   */
  float(on: boolean): void {
    this.#floats = on;
    this.native.setAlwaysOnTop(on, "floating");
  }
  passClicks(on: boolean): void {
    this.native.setIgnoreMouseEvents(on);
  }
  /**
   * Null except on macOS, the one system with this preview, so callers can test for it before they
   * offer it.
   */
  get quickLook(): ((path: string) => void) | null {
    return process.platform === "darwin" ? (path) => this.native.previewFile(path, basename(path)) : null;
  }
}
