import { channels } from "../../shared/channels.ts";
import type { Desktop, Window } from "../desktop/desktop.ts";
import { guard } from "../windows/frame.ts";
import { followInMain } from "../windows/links.ts";
import type { MainWindow } from "../windows/main.ts";

const width = 640;
const height = { first: 120, least: 64, most: 440 };

/** The panel that comes up over whatever the person is doing. */
export class QuickPanel {
  #desktop: Desktop;
  #main: Pick<MainWindow, "reveal">;
  #window: Window | null = null;
  /** It is to come up once its page has loaded. */
  #awaited = false;

  constructor(desktop: Desktop, main: Pick<MainWindow, "reveal">) {
    this.#desktop = desktop;
    this.#main = main;
  }

  /** Brings the panel up where the pointer is; hides it when the person is in it already. */
  async toggle(): Promise<void> {
    this.#window ??= this.#open();
    const window = this.#window;
    if (window.visible && window.focused) {
      window.hide();
      return;
    }
    const area = await this.#desktop.workArea();
    if (window.closed) return;
    window.move({
      x: Math.round(area.x + (area.width - width) / 2),
      y: Math.round(area.y + area.height * 0.22),
      width,
      height: window.bounds.height,
    });
    if (window.loading) this.#awaited = true;
    else this.#present(window);
  }

  hide(): void {
    this.#awaited = false;
    this.#window?.hide();
  }

  resize(wanted: number): void {
    const window = this.#window;
    if (!window || !Number.isFinite(wanted)) return;
    const next = Math.min(height.most, Math.max(height.least, Math.ceil(wanted)));
    if (next !== window.bounds.height) window.move({ height: next });
  }

  async hideFor<T>(work: () => Promise<T>): Promise<T> {
    const window = this.#window?.visible ? this.#window : null;
    window?.hide();
    try {
      return await work();
    } finally {
      if (window && !window.closed) this.#present(window);
    }
  }

  #open(): Window {
    const window = this.#desktop.open({
      title: "快速对话",
      bounds: { width, height: height.first },
      background: "#00000000",
      panel: true,
    });
    guard(this.#desktop, window);
    followInMain(window, this.#main);
    window.on("loaded", () => {
      if (this.#awaited) this.#present(window);
    });
    window.on("blur", () => {
      if (!window.inspected) window.hide();
    });
    window.on("closed", () => {
      this.#window = null;
    });
    window.load({ quick: "1" });
    return window;
  }

  #present(window: Window): void {
    this.#awaited = false;
    window.show();
    window.push(channels.quickShown);
  }
}
