import { askerOf, botOf, Failure, isOwnTalk } from "../../shared/calls.ts";
import { channels } from "../../shared/channels.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { cut } from "../../shared/read.ts";
import type { Approval, NodeStatus, TrailEntry } from "../../shared/records.ts";
import { withinBounds } from "../../shared/trail.ts";
import type { Desktop, Question, Window } from "../desktop/desktop.ts";
import { broadcast } from "../handle.ts";
import type { MainWindow } from "../windows/main.ts";

/** How long a window may take to answer a card by itself. */
const answering = 500;

/** More of one Bot's questions nobody looks through, and they would keep a window busy: the others follow as these go. */
const mostCards = 50;

/** A person who was called so often for one Bot knows that it waits. */
const mostNotices = 3;

const longestNotice = 300;

/** So long a question waits for a Bot's clicks and keys to end, and one from elsewhere for no others to follow. */
const patience = 10_000;
/** A window may need so long to take a card away. */
const leaving = 300;

interface Words {
  title: string;
  body: string;
}

/** What the Bots want, did and can reach on this computer, for every window: also for one that opens later. */
export class Board {
  readonly #desktop: Pick<Desktop, "windows" | "notify" | "ask">;
  readonly #main: Pick<MainWindow, "window" | "reveal">;
  readonly #clock: Clock;
  readonly #cards = new Map<string, Approval>();
  readonly #announced = new Set<string>();
  /** Cards that wait and of which a notice told. */
  readonly #called = new Set<string>();
  /** So many times a Bot's clicks and keys are under way, and what came up meanwhile. */
  #hands = 0;
  /** So many of the system's own dialogs stand, or are about to. */
  #dialogs = 0;
  /** Until then nobody but the person's own conversations may ask. */
  #restsAt = 0;
  readonly #later = new Map<string, { card: Approval; raise(): void }>();
  /** Ends the wait for a time at which some of these may come up. */
  #endWait?: () => void;
  /** Takes mouse and keyboard back from the Bot that has them. */
  #takeBack = () => {};
  #trail: TrailEntry[] = [];
  #node: NodeStatus = "off";

  constructor(
    desktop: Pick<Desktop, "windows" | "notify" | "ask">,
    main: Pick<MainWindow, "window" | "reveal">,
    clock: Clock,
  ) {
    this.#desktop = desktop;
    this.#main = main;
    this.#clock = clock;
  }

  /**
   * Shows a card to every window, and calls the person only when none of them has answered: what was allowed for this
   * turn needs nobody.
   */
  raise(card: Approval, notice?: Words, call = () => {}): void {
    const own = isOwnTalk(card.sessionKey);
    const busy = this.#hands > 0;
    const full = this.#isFull(card) && !this.#cards.has(card.id);
    if (busy || full || (!own && this.#clock.now() < this.#restsAt)) {
      this.#later.set(card.id, { card, raise: () => this.raise(card, notice, call) });
      if (busy && own) this.#clock.after(patience, () => this.#later.has(card.id) && this.#takeBack());
      this.#wait();
      return;
    }
    this.#cards.set(card.id, card);
    broadcast(this.#desktop, "approval", card);
    if (!notice || this.#announced.has(card.id)) return;
    this.#announced.add(card.id);
    this.#clock.after(answering, () => {
      if (!this.#cards.has(card.id)) return;
      call();
      const asker = askerOf(card.sessionKey);
      const others = this.#open.filter(
        ({ id, sessionKey }) => this.#called.has(id) && askerOf(sessionKey) === asker,
      );
      if (others.length >= mostNotices) return;
      this.#called.add(card.id);
      this.#notify(notice, botOf(card.sessionKey));
    });
  }

  /**
   * Lets a Bot at mouse and keyboard while there is no card that these could answer; none comes up before it is done. What
   * others ask steps aside, or anybody could hold up the person's work.
   */
  async handOver<T>(work: () => Promise<T>, takeBack = () => {}): Promise<T> {
    const open = this.#open;
    if (this.#dialogs > 0 || open.some(({ sessionKey }) => isOwnTalk(sessionKey)))
      throw new Failure(
        "BUSY",
        "有一项在等用户批准，等有了答复再操作屏幕\n下一步：重试——过一会儿再做这一步，先 observe 看看现在的样子",
      );
    this.#hands += 1;
    this.#takeBack = takeBack;
    try {
      for (const card of open) this.#putAside(card);
      if (open.length > 0) await wait(this.#clock, leaving);
      return await work();
    } finally {
      this.#hands -= 1;
      this.#restsAt = this.#clock.now() + patience;
      this.#raiseLater();
    }
  }

  /** Asks by a dialog of the system's, which a Bot's clicks and keys would answer as well. */
  async ask(question: Question): Promise<boolean> {
    this.#dialogs += 1;
    try {
      await this.free();
      return await this.#desktop.ask(question);
    } finally {
      this.#dialogs -= 1;
    }
  }

  /** No Bot's clicks and keys are under way. */
  async free(): Promise<void> {
    while (this.#hands > 0) await wait(this.#clock, leaving);
  }

  #putAside(card: Approval): void {
    this.#cards.delete(card.id);
    this.#later.set(card.id, { card, raise: () => this.raise(card) });
    broadcast(this.#desktop, "event", { event: "host.approval.settled", payload: { id: card.id } });
  }

  /** Those that somebody can still answer. */
  get #open(): Approval[] {
    const now = this.#clock.now();
    return [...this.#cards.values()].filter(({ expiresAt }) => expiresAt > now);
  }

  /** What one Bot asks takes no room from another, nor what others ask of it from the person's own conversations. */
  #isFull({ sessionKey }: Approval): boolean {
    const asker = askerOf(sessionKey);
    return this.#open.filter((card) => askerOf(card.sessionKey) === asker).length >= mostCards;
  }

  #raiseLater(): void {
    this.#endWait?.();
    this.#endWait = undefined;
    if (this.#hands > 0) return;
    const now = this.#clock.now();
    const full = new Set<string>();
    for (const [id, { card, raise }] of [...this.#later]) {
      const asker = askerOf(card.sessionKey);
      if (full.has(asker)) continue;
      if (this.#isFull(card)) full.add(asker);
      else {
        this.#later.delete(id);
        if (card.expiresAt > now) raise();
      }
    }
    this.#wait();
  }

  #wait(): void {
    if (this.#later.size === 0) return;
    const rest = this.#restsAt - this.#clock.now();
    this.#endWait ??= this.#clock.after(rest > 0 ? rest : patience, () => this.#raiseLater());
  }

  /** Shows what the gateway wants to know. */
  announce(card: Approval): void {
    if (card.plugin) this.raise(card, { title: "Bot 要你批准一步操作", body: card.title });
    else
      this.raise(card, { title: "Bot 想在这台 Mac 上运行命令", body: cut(card.code ?? "", longestNotice) });
  }

  get waiting(): string[] {
    return [...this.#cards.keys(), ...this.#later.keys()];
  }

  /** Somebody answered it, or nobody can any more. */
  drop(id: string): void {
    this.#later.delete(id);
    this.#called.delete(id);
    if (this.#cards.delete(id)) this.#raiseLater();
  }

  /** Another gateway's windows have no business with any of it. */
  clear(): void {
    this.#later.clear();
    this.#cards.clear();
    this.#called.clear();
    this.#trail = [];
  }

  add(entry: TrailEntry): void {
    this.#trail = withinBounds([...this.#trail, entry]);
    broadcast(this.#desktop, "trail", entry);
  }

  setNode(status: NodeStatus): void {
    this.#node = status;
    broadcast(this.#desktop, "node", status);
  }

  /** Tells whoever is not looking at the main window, and leads to the chat in which the card stands. */
  #notify(words: Words, bot: string): void {
    if (this.#main.window?.focused) return;
    this.#desktop.notify(words, () =>
      this.#main.reveal(bot ? `halvexbot://bot?id=${encodeURIComponent(bot)}` : undefined),
    );
  }

  /** Tells a window whose page has begun to listen. */
  tell(window: Window): void {
    window.push(channels.node, this.#node);
    for (const entry of this.#trail) window.push(channels.trail, entry);
    for (const card of this.#open) window.push(channels.approval, card);
  }
}
