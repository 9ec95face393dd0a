import { unwrap } from "../../shared/setup.ts";
import type { Desktop, Window } from "../desktop/desktop.ts";
import { foreignSignIn } from "../link/signin.ts";
import { messageOf } from "../net/error-texts.ts";
import type { Calm } from "./calm.ts";
import type { MainWindow } from "./main.ts";

export const scheme = "halvexbot";

export const isAppLink = (text: string) => /^halvexbot:\/\//i.test(text);

const pages = new Set(["template", "settings", "apps", "bot"]);

/** A link that the main window's page follows; every other one joins a gateway. */
const isPageLink = (link: string) => URL.canParse(link) && pages.has(new URL(link).hostname.toLowerCase());

/** What comes of a code: no host tells whose account it opens, nor what any Bots there may do at first, unasked. */
function told({ setup, grant }: ReturnType<typeof unwrap>): string {
  const deeds = [setup && "改连到那里", grant !== undefined && "登录发出这个连接码的账号"];
  return `接受后，这台电脑会${deeds.filter(Boolean).join("，")}，那里的 Bot 就能看你的日历、提醒事项、会议记录，和保险库里存了哪些（看不到密码和卡号），不再问你。`;
}

/** What such a link names, only the main window has. */
export function followInMain(window: Window, main: Pick<MainWindow, "reveal">): void {
  window.on("away", (url) => {
    if (isPageLink(url)) main.reveal(url);
  });
}

interface Joining {
  /**
   * Takes what a sign-in in the browser or a setup link brought; `matched` when that sign-in was begun here. Fails for
   * one that was begun elsewhere.
   */
  accept(link: string): { code: string; matched: boolean };
  /** The host that a code leads to; fails when it is no good. */
  hostOf(code: string): string;
  pair(code: string): void;
  /** Shows on the sign-in screen why nothing was joined; false when that can't be seen. */
  note(reason: string): boolean;
  /** A gateway is joined. */
  joined(): boolean;
}

/** The links of the application's own scheme, from the system or from a further start. */
export class DeepLinks {
  #person: Pick<Desktop, "ask">;
  #main: MainWindow;
  #joining: Joining;
  #calm: Calm;
  /** The start is over: links act at once. */
  ready = false;
  #waiting: string | undefined;
  #asking = false;
  /** What dialogs say that still stand: a page can open many links at once. */
  #told = new Set<string>();
  /** The sign-in that came home last: the browser's page hands it over at each press of its button. */
  #home: { link: string; code: string } | undefined;

  constructor(
    person: Pick<Desktop, "ask">,
    main: MainWindow,
    joining: Joining,
    calm: Calm = (work) => work(),
  ) {
    this.#person = person;
    this.#main = main;
    this.#joining = joining;
    this.#calm = calm;
  }

  /** Any page in a browser can open one: nobody need have asked for it, and somebody may be writing here. */
  arrive(link: string): void {
    if (!isAppLink(link)) return;
    if (!this.ready) {
      this.#waiting = link;
      return;
    }
    this.#calm(() => {
      this.#main.focus();
      void this.deliver(link);
    });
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
      this.#main.reveal(link, { unasked: true });
      return otherwise();
    }
    return this.#join(link, otherwise, (code) => {
      // Any web page can make a link that opens a stranger's account here.
      if (!code.setup && code.grant !== undefined) throw new Error(foreignSignIn);
      return `一个链接带来了它的连接码。${told(code)}如果你刚才没有点过「连接」，请不要接受。`;
    });
  }

  /** Takes a code that was given in a window; it may come from the clipboard, where anybody can lay one. */
  joinByCode(code: string): Promise<void> {
    return this.#join(
      code,
      async () => {},
      (code) => `${told(code)}如果它不是你自己刚拿到的，请不要接受。`,
    );
  }

  /** Without a sign-in that was begun here the person is asked first, with this detail. */
  async #join(
    text: string,
    otherwise: () => Promise<void>,
    detail: (code: ReturnType<typeof unwrap>) => string,
  ): Promise<void> {
    const { accept, hostOf, pair } = this.#joining;
    try {
      if (text === this.#home?.link) return pair(this.#home.code);
      const { code, matched } = accept(text);
      if (matched) {
        this.#home = { link: text, code };
        return pair(code);
      }
      const said = detail(unwrap(code));
      if (await this.#ask(hostOf(code), said)) pair(code);
      else await otherwise();
    } catch (error) {
      await otherwise();
      await this.tell(messageOf(error));
    }
  }

  /** Says why nothing was joined, and by which code. */
  async tell(reason: string, code?: string): Promise<void> {
    if (this.#joining.note(reason)) return;
    const host = code === undefined ? "" : this.#nameOf(code);
    const message = `没连上${host}：${reason.replace(/。$/, "")}。${this.#joining.joined() ? "还连着原来的。" : ""}`;
    if (this.#told.has(message)) return;
    this.#told.add(message);
    try {
      const window = await this.#main.present();
      await this.#person.ask({ message, accept: "好", ...(window && { window }) });
    } finally {
      this.#told.delete(message);
    }
  }

  /** One that has run out meanwhile leads nowhere any more. */
  #nameOf(code: string): string {
    try {
      return ` ${this.#joining.hostOf(code)}`;
    } catch {
      return "";
    }
  }

  async #ask(host: string, detail: string): Promise<boolean> {
    if (this.#asking) return false;
    this.#asking = true;
    try {
      // The system hangs the question on the window: where that is not to be seen, nobody could answer.
      const window = await this.#main.present();
      if (!window) return false;
      return await this.#person.ask({
        message: `要连接到 ${host} 吗？`,
        detail,
        accept: "连接",
        decline: "不连接",
        window,
      });
    } finally {
      this.#asking = false;
    }
  }
}
