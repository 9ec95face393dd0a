import type { Desktop } from "../desktop/desktop.ts";
import type { MainWindow } from "./main.ts";

export const scheme = "halvexbot";

export const isAppLink = (text: string) => /^halvexbot:\/\//i.test(text);

const pages = new Set(["template", "settings", "apps", "bot"]);

/** A link that the main window's page follows; every other one joins a gateway. */
export const isPageLink = (link: string) =>
  URL.canParse(link) && pages.has(new URL(link).hostname.toLowerCase());

export interface Joining {
  /** Takes what a sign-in in the browser or a setup link brought; `matched` when that sign-in was begun here. */
  accept(link: string): { code: string; matched: boolean } | { refused: string };
  /** The host that a code leads to; null when it leads nowhere. */
  hostOf(code: string): string | null;
  pair(code: string): void;
  /** Shows why nothing was joined. */
  note(reason: string): void;
}

/** The links of the application's own scheme, from the system or from a further start. */
export class DeepLinks {
  #desktop: Desktop;
  #main: MainWindow;
  #joining: Joining;
  /** The start is over: links act at once. */
  ready = false;
  #waiting: string | undefined;
  #asking = false;

  constructor(desktop: Desktop, main: MainWindow, joining: Joining) {
    this.#desktop = desktop;
    this.#main = main;
    this.#joining = joining;
  }

  arrive(link: string): void {
    if (!isAppLink(link)) return;
    if (!this.ready) {
      this.#waiting = link;
      return;
    }
    this.#main.focus();
    void this.deliver(link);
  }

  /** Takes the link with which the application was started; `connect` runs unless that link joins a gateway. */
  async begin(args: string[], connect: () => Promise<void>): Promise<void> {
    this.ready = true;
    const link = this.#waiting ?? args.find(isAppLink);
    this.#waiting = undefined;
    await (link ? this.deliver(link, connect) : connect());
  }

  async deliver(link: string, otherwise = async () => {}): Promise<void> {
    if (isPageLink(link)) {
      this.#main.reveal(link);
      return otherwise();
    }
    const taken = this.#joining.accept(link);
    if ("refused" in taken) {
      await otherwise();
      return this.#joining.note(taken.refused);
    }
    // Any web page can make a link that no sign-in of ours has asked for.
    if (!taken.matched) {
      const host = this.#joining.hostOf(taken.code);
      if (!host) {
        await otherwise();
        return this.#joining.note("连接码不对，请回到连接页重新点一次");
      }
      if (!(await this.#wanted(host))) return otherwise();
    }
    return this.#joining.pair(taken.code);
  }

  async #wanted(host: string): Promise<boolean> {
    if (this.#asking) return false;
    this.#asking = true;
    try {
      return await this.#desktop.ask({
        message: `要连接到 ${host} 吗？`,
        detail:
          "一个链接带来了它的连接码。接受后，这台电脑会改连到那里。如果你刚才没有点过「连接」，请不要接受。",
        accept: "连接",
        decline: "不连接",
        window: this.#main.window ?? undefined,
      });
    } finally {
      this.#asking = false;
    }
  }
}
