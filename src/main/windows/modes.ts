import type { Bounds, Desktop, Size, Window } from "../desktop/desktop.ts";
import type { MainWindow } from "./main.ts";

interface Layout {
  window: Window;
  bounds: Bounds;
  maximized: boolean;
  minimized: boolean;
  visible: boolean;
  minimum: Size;
}

const panel = { width: 380, height: 560, least: 420, gap: 12 };

/** Where a window goes that lay outside of this area altogether, as on a display that was unplugged since. */
function inSight(bounds: Bounds, area: Bounds): Bounds {
  const lies = (from: "x" | "y", size: "width" | "height") =>
    bounds[from] < area[from] + area[size] && area[from] < bounds[from] + bounds[size];
  if (lies("x", "width") && lies("y", "height")) return bounds;
  const [width, height] = [Math.min(bounds.width, area.width), Math.min(bounds.height, area.height)];
  return { x: area.x, y: area.y, width, height };
}

/** How the main window stays in sight while something waits for the person, or while a Bot holds the screen. */
export class WindowModes {
  readonly #desktop: Pick<Desktop, "workArea" | "windows">;
  readonly #main: Pick<MainWindow, "window">;
  readonly #mac: boolean;
  readonly #tell: (on: boolean, agentId: string) => void;
  /** The window that floats for the sake of a card. */
  #floating: Window | null = null;
  /** How the window was before it became a panel. */
  #before: Layout | null = null;
  /** One change after the other: each has to ask where the displays are. */
  #changes: Promise<void> = Promise.resolve();

  constructor(
    desktop: Pick<Desktop, "workArea" | "windows">,
    main: Pick<MainWindow, "window">,
    mac: boolean,
    /** Tells the pages that the panel came or went. */
    tell: (on: boolean, agentId: string) => void,
  ) {
    this.#desktop = desktop;
    this.#main = main;
    this.#mac = mac;
    this.#tell = tell;
  }

  /** A card came: the panel takes clicks again, and a window that nobody looks at comes up. */
  attend(): void {
    const { window } = this.#main;
    if (!window || !this.#mac) return;
    if (this.#before?.window === window) window.passClicks(false);
    if (this.#floating === window || window.focused) return;
    this.#floating = window;
    if (window.minimized) window.restore();
    window.float(true);
    window.appear();
  }

  /** No card waits any more, and a Bot at the mouse may go on: its clicks are for what lies below. */
  rest(): void {
    this.#before?.window.passClicks(true);
    const window = this.#floating;
    this.#floating = null;
    if (window && !window.closed && this.#before?.window !== window) window.float(false);
  }

  /** While a Bot is at mouse and keyboard, its clicks go through every window in which it could speak for the person. */
  async letThrough<T>(work: () => Promise<T>): Promise<T> {
    const isPanel = (window: Window) => this.#before?.window === window;
    const others = this.#desktop.windows.filter((window) => !isPanel(window));
    for (const window of others) window.passClicks(true);
    try {
      return await work();
    } finally {
      for (const window of others) if (!window.closed && !isPanel(window)) window.passClicks(false);
    }
  }

  /** Makes the window a small panel while a Bot holds the screen, and puts it back. */
  compact(on: boolean, agentId: string): Promise<void> {
    const change = () => (on ? this.#shrink(agentId) : this.#restore(agentId));
    this.#changes = this.#changes.catch(() => {}).then(change);
    return this.#changes;
  }

  async #shrink(agentId: string): Promise<void> {
    const { window } = this.#main;
    if (!window || !this.#mac || this.#before?.window === window || window.fullScreen) return;
    const { bounds, maximized, minimized, visible, minimum } = window;
    const area = await this.#desktop.workArea(bounds);
    if (window.closed) return;
    this.#before = { window, bounds, maximized, minimized, visible, minimum };
    if (minimized) window.restore();
    const height = Math.min(panel.height, area.height - 2 * panel.gap);
    window.setMinimum({ width: panel.width, height: Math.min(panel.least, height) });
    window.float(true);
    window.passClicks(true);
    const x = area.x + area.width - panel.width - panel.gap;
    window.move({ x, y: area.y + panel.gap, width: panel.width, height }, { animated: true });
    window.appear();
    this.#tell(true, agentId);
  }

  async #restore(agentId: string): Promise<void> {
    const before = this.#before;
    if (!before) return;
    const area = await this.#desktop.workArea(before.bounds).catch(() => before.bounds);
    this.#before = null;
    if (before.window.closed) return;
    const { window, bounds, minimum, maximized, minimized, visible } = before;
    window.passClicks(false);
    if (this.#floating !== window) window.float(false);
    window.move(inSight(bounds, area), { animated: true });
    window.setMinimum(minimum);
    if (maximized) window.maximize();
    if (minimized) window.minimize();
    else if (!visible) window.hide();
    this.#tell(false, agentId);
  }
}
