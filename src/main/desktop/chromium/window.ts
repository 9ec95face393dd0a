import { randomUUID } from "node:crypto";
import type { Bounds, Size, Window, WindowEvents, WindowOptions } from "../desktop.ts";
import { Listeners } from "../listeners.ts";
import type { Request, Told } from "./scripts.ts";

/** The browser's page that shows a window. */
export interface Target {
  send<T = unknown>(method: string, params?: object): Promise<T>;
  /** The isolated world of the document that stands there now. */
  world?: number;
}

interface Geometry {
  windowId: number;
  bounds: { left: number; top: number; width: number; height: number; windowState?: string };
}

/** Of a long answer, in bytes. While one part is on its way, all else that the page is told waits. */
const partLength = 2 ** 21;

/** A window of the browser. What a browser can't do to its windows is kept as plain data. */
export class ChromiumWindow implements Window {
  closed = false;
  loading = false;
  visible = false;
  focused = false;
  minimized = false;
  maximized = false;
  fullScreen = false;
  readonly inspected = false;
  readonly quickLook = null;
  floating = false;
  passing = false;
  bounds: Bounds;
  /** Where the window is to open; without a place the system chooses one. */
  wanted: WindowOptions["bounds"];
  minimum: Size;
  query: Record<string, string> = {};
  target: Target | null = null;
  /** Called when a new document begins, and when there won't be one. */
  started: () => void = () => {};
  #listeners = new Listeners<WindowEvents>();
  #stowed = false;
  /** Where the application put it last, also while it is still coming back into sight. */
  #place: Bounds;
  /** By request and name, as far as they have come. */
  #texts = new Map<number, Map<string, string>>();
  /** Parts of long answers that the page has yet to fetch, by their paths. */
  #answers = new Map<string, Uint8Array>();
  #show: (window: ChromiumWindow) => void;

  constructor(
    readonly options: WindowOptions,
    show: (window: ChromiumWindow) => void,
  ) {
    this.wanted = options.bounds;
    this.bounds = { x: 0, y: 0, width: 0, height: 0, ...(options.bounds === "full" ? {} : options.bounds) };
    this.#place = this.bounds;
    this.minimum = options.minimum ?? { width: 0, height: 0 };
    this.#show = show;
  }

  on<K extends keyof WindowEvents>(event: K, run: (...args: WindowEvents[K]) => void): void {
    this.#listeners.on(event, run);
  }

  tell<K extends keyof WindowEvents>(event: K, ...args: WindowEvents[K]): void {
    this.#listeners.tell(event, ...args);
  }

  /** Takes what the window reports of itself; a request is none of its business. */
  hear(told: Told): void {
    if (told.kind === "piece") {
      const texts = this.#texts.get(told.id) ?? new Map<string, string>();
      this.#texts.set(told.id, texts.set(told.name, (texts.get(told.name) ?? "") + told.text));
    }
    if (told.kind === "away") this.tell("away", told.url);
    if (told.kind === "key") this.tell("key");
    if (told.kind === "bounds") void this.#measure();
    if (told.kind === "started") {
      this.focused = told.focused;
      this.#texts.clear();
      this.#answers.clear();
    }
    if (told.kind === "focus" && told.on !== this.focused) {
      this.focused = told.on;
      this.tell(told.on ? "focus" : "blur");
    }
  }

  /** The arguments of a request, with the long texts that came before it. */
  whole({ id, args }: Request): unknown[] {
    const texts = this.#texts.get(id);
    if (!texts) return args;
    this.#texts.delete(id);
    return JSON.parse(JSON.stringify(args), (_, value) => texts.get(value) ?? value);
  }

  /** Keeps a long text for the page, in parts that end between two characters; answers where it finds them. */
  keep(text: Uint8Array): string[] {
    const paths: string[] = [];
    for (let from = 0, to = 0; from < text.length; from = to) {
      to = Math.min(from + partLength, text.length);
      while (to < text.length && (text[to]! & 0xc0) === 0x80) to--;
      const path = `/${randomUUID()}`;
      this.#answers.set(path, text.subarray(from, to));
      paths.push(path);
    }
    return paths;
  }

  /** What is kept at a path, for the one time that it is fetched. */
  take(path: string): Uint8Array | undefined {
    const part = this.#answers.get(path);
    this.#answers.delete(path);
    return part;
  }

  load(query: Record<string, string> = {}): void {
    this.query = query;
    this.loading = true;
    this.#show(this);
  }

  reload(): void {
    this.load(this.query);
  }

  /** Settles when the page has loaded, or is gone. */
  async loaded(): Promise<void> {
    if (this.loading && !this.closed)
      await new Promise<void>((done) => {
        this.on("loaded", done);
        this.on("closed", done);
      });
  }

  /** Settles when the page has it. */
  give(message: object): Promise<unknown> | undefined {
    const text = JSON.stringify(JSON.stringify(message));
    const world = this.target?.world;
    if (!world) return;
    const expression = `__take(${text})`;
    // As a line of a console: the page remembers any other script for a while, and all that it was given with it.
    return this.target?.send("Runtime.evaluate", { contextId: world, expression, replMode: true });
  }

  push(channel: string, value?: unknown): void {
    this.give({ channel, value });
  }

  show(): void {
    this.appear();
    this.target?.send("Page.bringToFront");
  }

  appear(): void {
    this.visible = true;
    this.restore();
  }

  hide(): void {
    this.visible = false;
    this.#stow();
  }

  minimize(): void {
    this.minimized = true;
    this.#stow();
  }

  maximize(): void {
    this.maximized = true;
    this.#arrange({ windowState: "maximized" });
  }

  restore(): void {
    this.minimized = false;
    if (!this.#stowed) return;
    this.#stowed = false;
    this.#place = this.bounds;
    this.#unstow();
  }

  close(): void {
    if (this.target) this.target.send("Page.close");
    else this.gone();
  }

  gone(): void {
    if (this.closed) return;
    this.closed = true;
    this.visible = false;
    this.focused = false;
    this.target = null;
    this.tell("closed");
  }

  move(bounds: Partial<Bounds>): void {
    this.bounds = { ...this.bounds, ...bounds };
    this.wanted = this.bounds;
    this.#place = this.bounds;
    this.place(bounds);
  }

  setMinimum(size: Size): void {
    this.minimum = size;
  }

  float(on: boolean): void {
    this.floating = on;
  }

  passClicks(on: boolean): void {
    this.passing = on;
  }

  /** Out of sight it would come up by that alone: then it has its place when it comes back. */
  async place({ x: left, y: top, width, height }: Partial<Bounds>): Promise<void> {
    if (this.#stowed) return;
    // The browser leaves a maximised window as it is, or gives it the place of before.
    if (this.maximized) await this.#arrange({ windowState: "normal" });
    await this.#arrange({ left, top, width, height });
  }

  #stow(): void {
    this.#stowed = true;
    this.#arrange({ windowState: "minimized" });
  }

  async #unstow(): Promise<void> {
    await this.#arrange({ windowState: "normal" });
    await this.place(this.#place);
    // The system takes a moment to bring it back, and refuses a size until then.
    for (let tries = 0; tries < 10 && this.bounds.height !== this.#place.height; tries++) {
      await new Promise((done) => setTimeout(done, 30));
      await this.place(this.#place);
    }
  }

  async #arrange(bounds: object): Promise<void> {
    const target = this.target;
    if (!target) return;
    try {
      const { windowId } = await target.send<Geometry>("Browser.getWindowForTarget");
      await target.send("Browser.setWindowBounds", { windowId, bounds });
      await this.#measure();
    } catch {
      // the window has just closed
    }
  }

  /** Asks the browser: what a page knows of its own window comes late. */
  async #measure(): Promise<void> {
    const place = await this.target?.send<Geometry>("Browser.getWindowForTarget").catch(() => null);
    if (!place || this.#stowed) return;
    const { left, top, width, height, windowState } = place.bounds;
    this.maximized = windowState === "maximized";
    this.bounds = { x: left, y: top, width, height };
    if (this.wanted !== "full") this.wanted = this.bounds;
  }
}
