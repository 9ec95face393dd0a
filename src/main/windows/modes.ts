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

/** How the main window stays in sight while something waits for the person, or while a Bot holds the screen. */
export class WindowModes {
  readonly #desktop: Pick<Desktop, "workArea">;
  readonly #main: Pick<MainWindow, "window">;
  readonly #mac: boolean;
  readonly #tell: (on: boolean, agentId: string) => void;
  /** The window that floats for the sake of a card. */
  #floating: Window | null = null;
  /** How the window was before it became a panel. */
  #before: Layout | null = null;

  constructor(
    desktop: Pick<Desktop, "workArea">,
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

  /** No card waits any more. */
  rest(): void {
    const window = this.#floating;
    this.#floating = null;
    if (window && !window.closed && this.#before?.window !== window) window.float(false);
  }

  /** Makes the window a small panel while a Bot holds the screen, and puts it back. */
  async compact(on: boolean, agentId: string): Promise<void> {
    const { window } = this.#main;
    const shrunk = this.#before !== null && this.#before.window === window;
    if (window && this.#mac && on && !shrunk && !window.fullScreen) await this.#shrink(window, agentId);
    else if (!on) this.#restore(agentId);
  }

  async #shrink(window: Window, agentId: string): Promise<void> {
    const { bounds, maximized, minimized, visible, minimum } = window;
    const before = { window, bounds, maximized, minimized, visible, minimum };
    this.#before = before;
    const area = await this.#desktop.workArea(bounds);
    if (this.#before !== before || window.closed) return;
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

  #restore(agentId: string): void {
    const before = this.#before;
    this.#before = null;
    if (!before || before.window.closed) return;
    const { window, bounds, minimum, maximized, minimized, visible } = before;
    window.passClicks(false);
    if (this.#floating !== window) window.float(false);
    window.move(bounds, { animated: true });
    window.setMinimum(minimum);
    if (maximized) window.maximize();
    if (minimized) window.minimize();
    else if (!visible) window.hide();
    this.#tell(false, agentId);
  }
}
