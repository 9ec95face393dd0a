// What the shell asks of the program that shows its windows, in the shell's own words. An adapter stands in each
// folder beside this file. Where a system has nothing of a kind, the member is null, or its answer says so.

import type { ChannelReply } from "../../shared/channels.ts";

export interface Size {
  width: number;
  height: number;
}

export interface Bounds extends Size {
  x: number;
  y: number;
}

/** What an adapter must know before it starts. */
export interface Setting {
  /** The application's name, for the menu bar and the dock. */
  name: string;
  /** The application data folder of this person. */
  data: string;
  /** The folder of icons and pictures in a development run. */
  resources: string;
  /** The folder of the built window pages, or the address of the server that makes them during development. */
  pages: string;
  /** The schemes that `serve` will answer beside the pages' own. */
  schemes: string[];
}

/** Takes what a window's page asks with. */
export type Answering = (from: Window, ...args: unknown[]) => Promise<ChannelReply>;

export interface Desktop {
  readonly kind: "electron" | "chromium";
  /** The toolkit's version. */
  readonly version: string;
  /** False in a development run. */
  readonly packaged: boolean;
  /** Settles when windows may open. */
  readonly ready: Promise<void>;
  readonly downloads: string;
  /** The folder of the application's icons and pictures. */
  readonly resources: string;
  /** The system shows dark colours. */
  readonly dark: boolean;

  on<K extends keyof DesktopEvents>(event: K, run: (...args: DesktopEvents[K]) => void): void;
  /**
   * False when the application runs already; this start's arguments have then gone to the running one, or the link with
   * which the system has opened this one.
   */
  claim(link?: string): Promise<boolean>;
  /** Begins with what the first window needs, while the rest of the shell is still being read. */
  warm(): void;
  /** Asks the system to send links of this scheme to the application. */
  takeLinks(scheme: string): void;
  quit(): void;
  /**
   * Quits, and opens the application anew. A development run belongs to the script that has begun it: there all windows
   * load their pages again.
   */
  relaunch(): void;

  /** Every window that is open, hidden ones too. */
  readonly windows: readonly Window[];
  /** Makes a hidden window without a page. */
  open(options: WindowOptions): Window;
  /** The room that the system leaves for windows on the display nearest the pointer, or nearest these bounds. */
  workArea(near?: Bounds): Promise<Bounds>;

  /** Answers a request channel of every window page. */
  answer(channel: string, run: Answering): void;
  /** Answers the pages' requests for addresses of one of the setting's schemes. */
  serve(scheme: string, run: (url: URL) => Promise<Resource | null>): void;

  /** Opens an address in the person's own browser. */
  browse(url: string): Promise<void>;
  /** Shows a file in the file manager. */
  reveal(path: string): void;
  /** Opens a folder in the file manager. */
  openFolder(path: string): void;

  readonly clipboard: Clipboard;
  /** Asks where to save; null when the person cancels. */
  saveDialog(options: SaveOptions): Promise<string | null>;
  /** True when the person accepts. */
  ask(question: Question): Promise<boolean>;
  /** Shows a notice of the system; false when it can't show any. */
  notify(notice: { title: string; body: string }, clicked?: () => void): boolean;
  /** The system did not show the last notice, as when the person has switched them off there. */
  readonly muted: boolean;

  /** The application menu; nothing happens where there is none. */
  setMenu(items: MenuItem[]): void;
  readonly dock: Dock | null;
  /** Puts an item into the menu bar or tray. */
  addTray(icon: Bitmap, clicked: () => void): Tray;
  readonly shortcuts: Shortcuts;
  readonly loginItem: LoginItem;

  /** Seals secrets with the system's own key store. Ask for it once `ready` has settled. */
  readonly sealing: Sealing | null;
  /** Has the person prove who they are with a finger; null where that can't be asked. */
  readonly touchId: ((reason: string) => Promise<boolean>) | null;
  /** The system lets this application record the screen. */
  readonly mayRecordScreen: boolean;
  /** The system's proxies for an http or https address, such as "PROXY host:port; DIRECT". */
  proxyFor(url: string): Promise<string>;
}

export interface DesktopEvents {
  /** The system hands over a link of the application's scheme. */
  link: [url: string];
  /** The application was started once more, with these arguments. */
  again: [args: string[]];
  /** The person turned to the application, as with a click on its dock icon. */
  activate: [];
  /** A window was made. */
  opened: [window: Window];
  allClosed: [];
  /** The last moment to tidy up; nothing is waited for. */
  quitting: [];
}

export interface WindowOptions {
  /** What the page calls itself takes its place, but for a panel. */
  title: string;
  /** Without a place, the middle of the display; "full" is all the room on the display nearest the pointer. */
  bounds: (Size & Partial<Bounds>) | "full";
  minimum?: Size;
  background: string;
  icon?: string;
  /** The page shows PDF documents in frames. */
  documents?: boolean;
  /** Frameless, transparent and of fixed size, above everything on every workspace, absent from the task bar. */
  panel?: boolean;
}

/** Every window's page stays where it was loaded and opens no windows; where it wanted to go comes as `away`. */
export interface Window {
  readonly closed: boolean;
  readonly loading: boolean;
  readonly visible: boolean;
  readonly focused: boolean;
  readonly minimized: boolean;
  readonly maximized: boolean;
  readonly fullScreen: boolean;
  readonly inspected: boolean;
  readonly bounds: Bounds;
  readonly minimum: Size;

  on<K extends keyof WindowEvents>(event: K, run: (...args: WindowEvents[K]) => void): void;
  /** Loads the window page with this query. */
  load(query?: Record<string, string>): void;
  /** Loads the same page again, also after a crash. */
  reload(): void;
  /** Sends one message to the page's listeners of a push channel. */
  push(channel: string, value?: unknown): void;

  /** Shows the window and gives it the focus. */
  show(): void;
  /** Shows the window and leaves the focus where it is. */
  appear(): void;
  hide(): void;
  minimize(): void;
  maximize(): void;
  /** Undoes minimising. */
  restore(): void;
  close(): void;
  move(bounds: Partial<Bounds>, options?: { animated?: boolean }): void;
  setMinimum(size: Size): void;
  /** Holds the window above all others. */
  float(on: boolean): void;
  /** Lets the pointer through to the windows below. */
  passClicks(on: boolean): void;
  /** Shows a file in the system's own preview over the window; null where there is none. */
  readonly quickLook: ((path: string) => void) | null;
}

export interface WindowEvents {
  /** The page has something to show. */
  ready: [];
  loaded: [];
  focus: [];
  blur: [];
  closed: [];
  /** The page has ended, and shows nothing until it is loaded again. */
  crashed: [];
  away: [url: string];
  /** The person has pressed a key there, or written without one. */
  key: [];
  contextMenu: [spot: Spot];
}

/** The place in a page that was clicked with the right button. */
export interface Spot {
  link: string;
  media: "image" | "video" | null;
  /** The address of the picture or video. */
  source: string;
  alt: string;
  title: string;
  selection: string;
  editable: boolean;
  can: Record<"undo" | "redo" | "cut" | "copy" | "paste" | "selectAll", boolean>;
  misspelt: string;
  suggestions: string[];
  copyPicture(): void;
  /** Puts this word in the misspelt one's place. */
  correct(word: string): void;
  /** Teaches the spell checker this word. */
  learn(word: string): void;
  /** What stands behind a "blob:" address of the page, as a "data:" address. */
  read(blob: string): Promise<string>;
  popUp(items: MenuItem[]): void;
}

/** What the system does by itself when an item carries its name. */
export type MenuRole =
  | "about"
  | "hide"
  | "hideOthers"
  | "unhide"
  | "quit"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "pasteAndMatchStyle"
  | "delete"
  | "selectAll"
  | "showSubstitutions"
  | "toggleSmartQuotes"
  | "toggleSmartDashes"
  | "toggleTextReplacement"
  | "startSpeaking"
  | "stopSpeaking"
  | "reload"
  | "forceReload"
  | "toggleDevTools"
  | "resetZoom"
  | "zoomIn"
  | "zoomOut"
  | "togglefullscreen"
  | "minimize"
  | "zoom"
  | "close"
  | "front"
  | "editMenu"
  | "viewMenu"
  | "windowMenu";

export type MenuItem =
  | "separator"
  | {
      label: string;
      /** A second line below the label. */
      note?: string;
      tooltip?: string;
      /** Keys joined by "+", such as "CommandOrControl+C". */
      keys?: string;
      enabled?: boolean;
      role?: MenuRole;
      items?: MenuItem[];
      run?(): void;
    };

export interface Resource {
  type: string;
  body: Uint8Array;
  headers?: Record<string, string>;
}

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** Puts a picture there as PNG; false when the bytes hold none. */
  writePicture(bytes: Uint8Array): Promise<boolean>;
}

export interface SaveOptions {
  /** The proposed path. */
  path: string;
  filter?: { name: string; extensions: string[] };
  /** The window that the dialog belongs to. */
  window?: Window;
}

export interface Question {
  message: string;
  detail?: string;
  accept: string;
  /** Without it there is nothing to decide, only something to read. */
  decline?: string;
  window?: Window;
}

export interface Dock {
  /** A picture that can't be read leaves the icon as it is. */
  setIcon(path: string): void;
  setBadge(text: string): void;
  hide(): void;
}

/** Pixels of four bytes each: blue, green, red, opacity. */
export interface Bitmap extends Size {
  pixels: Uint8Array;
  /** Pixels per point. */
  scale: number;
  /** The system tints it. */
  template?: boolean;
}

export interface Tray {
  setTitle(text: string): void;
  setTooltip(text: string): void;
  popUp(items: MenuItem[]): void;
  remove(): void;
}

export interface Shortcuts {
  /** Hears these keys wherever the person is; "taken" when the system refuses, "invalid" when they are none. */
  register(keys: string, run: () => void): "registered" | "taken" | "invalid";
  unregister(keys: string): void;
  unregisterAll(): void;
}

export interface LoginItem {
  /** Opens the application when the person logs in, or no longer. */
  set(on: boolean): void;
  /** It was set, but the person forbids it in the system's settings. */
  readonly barred: boolean;
  /** The system opened the application at login. */
  readonly opened: boolean;
}

export interface Sealing {
  seal(text: string): Uint8Array;
  unseal(sealed: Uint8Array): string;
}
