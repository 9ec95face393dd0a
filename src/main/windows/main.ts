import { channels } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import type { GatewayEvent } from "../../shared/records.ts";
import type { Desktop, Window } from "../desktop/desktop.ts";
import { framed } from "./frame.ts";

/** How long a page that has just loaded may take until it listens. */
const settling = 300;

interface Led {
  link: string;
  /** It comes from outside: the person may have pressed nothing. */
  unasked?: boolean;
}

/** The one main window, which may be closed and opened again. */
export class MainWindow {
  window: Window | null = null;
  #desktop: Desktop;
  #clock: Clock;
  /** The links for a page that doesn't listen yet; null once it does. */
  #waiting: Led[] | null = null;
  /** Settles when the window has come up, or was closed before. */
  #shown = Promise.resolve();

  constructor(desktop: Desktop, clock: Clock) {
    this.#desktop = desktop;
    this.#clock = clock;
  }

  open(): Window {
    const window = framed(this.#desktop, {
      bounds: "full",
      minimum: { width: 720, height: 480 },
      background: this.#desktop.dark ? "#191919" : "#ffffff",
      documents: true,
    });
    this.window = window;
    this.#waiting = [];
    this.#shown = new Promise((done) => {
      window.on("ready", done);
      window.on("closed", done);
    });
    window.on("loaded", () => this.#clock.after(settling, () => this.#flush(window)));
    window.on("closed", () => {
      if (this.window === window) this.window = null;
    });
    window.load();
    return window;
  }

  /** Brings the window forward, opening it when there is none. */
  focus(): void {
    if (!this.window) this.open();
    else {
      if (this.window.minimized) this.window.restore();
      this.window.show();
    }
  }

  /** Brings the window forward and waits until it can be seen; null when the person closes it before. */
  async present(): Promise<Window | null> {
    const window = this.window ?? this.open();
    await this.#shown;
    if (this.window !== window) return null;
    this.focus();
    return window;
  }

  /** Brings the window forward and hands its page a link of the application. */
  reveal(link?: string, { unasked }: Omit<Led, "link"> = {}): void {
    this.focus();
    const window = this.window;
    if (!link || !window) return;
    if (window.loading) this.#waiting ??= [];
    const led = { link, unasked };
    if (this.#waiting) this.#waiting.push(led);
    else this.#lead(window, led);
  }

  #lead(window: Window, { link, unasked }: Led): void {
    if (unasked) window.push(channels.event, { event: "host.unasked" } satisfies GatewayEvent);
    window.push(channels.open, link);
  }

  #flush(window: Window): void {
    if (this.window !== window || window.loading) return;
    for (const led of this.#waiting ?? []) this.#lead(window, led);
    this.#waiting = null;
  }
}
