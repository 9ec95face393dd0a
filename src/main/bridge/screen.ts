import { botOf, Failure, holderOf, isOwnTalk, ScreenFailure, type ScreenHelper } from "../../shared/calls.ts";
import type { Clock } from "../../shared/clock.ts";
import { numeric, type Raw, string } from "../../shared/read.ts";
import { Turns } from "../turns.ts";

export interface ScreenHooks {
  /** A Bot began or ended to hold the screen. */
  using(on: boolean, agentId: string): void;
  /** Runs a Bot's clicks and keys while nothing waits that these could answer. */
  handOver<T>(work: () => Promise<T>, takeBack: () => void): Promise<T>;
  /** What is typed now would go into a window of this application. */
  inFront(): boolean;
  /** What a Bot is called. */
  name(agentId: string): Promise<string>;
}

interface Lease {
  id: string;
  holder: string;
  expiresAt: number;
}

/** The helper is asked so often whether the screen is still held. */
const tick = 700;
/** So long it is asked in vain before that ends. */
const patience = 3_000;

const acting = new Set(["screen.act", "screen.batch", "screen.input", "screen.history"]);

/** Inputs that go where the pointer is; all others go wherever the focus is. */
const aimed = new Set(["move", "click", "drag", "scroll", "wait"]);

const aMinute = 60_000;

const limits: Readonly<Record<string, number>> = {
  "screen.observe": 20_000,
  "screen.find": 20_000,
  "screen.batch": 90_000,
};

const controlNext =
  "You have control. Use screen.input with the latest observe snapshotId; release with screen.control action=release as soon as you are done. If you get LEASE_LOST, stop: the user took over.";

/** Sends a Bot's screen commands to the helper, and knows who holds mouse and keyboard. */
export class ScreenRunner {
  readonly #helper: ScreenHelper;
  readonly #hooks: ScreenHooks;
  readonly #clock: Clock;
  readonly #newId: () => string;
  #lease: Lease | null = null;
  /** What a Bot does in applications comes one after the other: what is switched off doesn't go on for long. */
  readonly #turns = new Turns();
  /** Counts the gateways that were left: what was allowed to one's Bots may begin only after that. */
  #left = 0;
  /** The screen was held when the helper was last asked, and by whom. */
  #held = false;
  #follows = "";
  #reading = 0;
  /** What came of it when the system's settings were last opened, by pane. */
  readonly #settings = new Map<string, Promise<Raw>>();
  /** When following was last called for; null while nobody follows. */
  #since: number | null = null;

  constructor(helper: ScreenHelper, hooks: ScreenHooks, clock: Clock, newId: () => string) {
    this.#helper = helper;
    this.#hooks = hooks;
    this.#clock = clock;
    this.#newId = newId;
  }

  /** Fails unless mouse and keyboard were allowed to this session. */
  requireLease(sessionKey?: string): Lease {
    this.requireHelper();
    const lease = this.#leaseOf(sessionKey);
    if (lease) return lease;
    throw new Failure(
      "LEASE_REQUIRED",
      "还没有接管屏幕。坐标操作要先用 screen.control action=start 请用户同意；能用 screen.act 按元素做的就别接管",
    );
  }

  async run(command: string, params: Raw, sessionKey?: string, checkStill = () => {}): Promise<Raw> {
    this.requireHelper();
    const agentId = botOf(sessionKey);
    if (!acting.has(command)) return this.#run(command, params, sessionKey, agentId);
    return this.#turns.take(agentId, async () => {
      checkStill();
      return this.#run(command, params, sessionKey, agentId);
    });
  }

  async #run(command: string, params: Raw, sessionKey: string | undefined, agentId: string): Promise<Raw> {
    switch (command) {
      case "screen.control":
        return this.#control(params, sessionKey);
      case "screen.input": {
        const lease = this.requireLease(sessionKey).id;
        if (!aimed.has(string(params.action)) && this.#hooks.inFront())
          throw new Failure(
            "OFF_LIMITS",
            "现在最前面的是 Halvex Bot 自己的窗口，不能替用户在那里打字，所以没有执行。\n下一步：先用 screen.input 点一下要打字的地方，再打字",
          );
        return this.#hooks.handOver(
          () => this.#ask(command, { ...params, lease }, 60_000),
          () => this.leave(),
        );
      }
      case "screen.settings":
        return this.#openSettings(params);
      case "screen.history":
        return this.#history(params, agentId);
      default:
        return this.#ask(command, params, limits[command] ?? 30_000);
    }
  }

  /** Nobody is left who was allowed to hold the screen. */
  leave(): void {
    this.#left += 1;
    if (this.#lease) void this.#control({ action: "release" }).catch(() => {});
    this.#lease = null;
  }

  requireHelper(): void {
    if (!this.#helper.screenAvailable())
      throw new Failure("UNAVAILABLE", "这台电脑上的 Halvex Bot 没有屏幕操作（只有 Mac 版有）");
  }

  #leaseOf(sessionKey?: string): Lease | null {
    const lease = this.#lease;
    return lease && lease.holder === holderOf(sessionKey) && lease.expiresAt > this.#clock.now()
      ? lease
      : null;
  }

  async #ask(command: string, params: Raw, timeoutMs: number): Promise<Raw> {
    try {
      return await this.#helper.screenCall(command, params, timeoutMs);
    } catch (error) {
      const lost = error instanceof ScreenFailure && ["LEASE_LOST", "LEASE_REQUIRED"].includes(error.code);
      if (lost) this.#lease = null;
      throw error;
    }
  }

  async #control({ action, minutes }: Raw, sessionKey?: string): Promise<Raw> {
    if (action === "start") {
      const agentId = botOf(sessionKey);
      const granted = Math.min(Math.max(numeric(minutes) || 10, 1), 30);
      const id = `lease-${this.#newId().slice(0, 8)}`;
      const left = this.#left;
      const bot = await this.#label(agentId);
      const answer = await this.#ask("screen.lease", { action, id, minutes: granted, bot }, 15_000);
      this.#lease = { id, holder: holderOf(sessionKey), expiresAt: this.#clock.now() + granted * 60_000 };
      if (left !== this.#left) {
        this.leave();
        throw new Failure("LEASE_LOST", "这台电脑连到了别处，接管已经结束");
      }
      this.#follow(agentId);
      return { ...answer, leaseId: id, next: controlNext };
    }
    if (action === "release") {
      if (!isOwnTalk(sessionKey)) this.requireLease(sessionKey);
      const lease = this.#lease;
      const params = { action, ...(lease && { id: lease.id }), reason: "release" };
      const answer = await this.#ask("screen.lease", params, 30_000);
      this.#lease = null;
      return answer;
    }
    const answer = await this.#ask("screen.lease", { action: "status" }, 30_000);
    return { ...answer, yours: this.#leaseOf(sessionKey) !== null };
  }

  /** They open in front of the person, who needs them once. */
  #openSettings(params: Raw): Promise<Raw> {
    const pane = params.pane === "screenRecording" ? params.pane : "accessibility";
    const last = this.#settings.get(pane);
    if (last) return last;
    const opened = this.#ask("screen.settings", params, 30_000);
    const forget = () => this.#settings.delete(pane);
    this.#settings.set(pane, opened);
    this.#clock.after(aMinute, forget);
    opened.catch(forget);
    return opened;
  }

  async #history(params: Raw, agentId: string): Promise<Raw> {
    if (this.#lease)
      throw new Failure("LEASE_HELD", "正在接管屏幕，先 screen.control release 交还，再用 screen.history");
    this.#reading += 1;
    this.#follow(agentId);
    try {
      return await this.#ask("screen.history", { ...params, bot: await this.#label(agentId) }, 150_000);
    } finally {
      this.#reading -= 1;
    }
  }

  async #label(agentId: string): Promise<string> {
    if (!agentId) return "Bot";
    return (await this.#hooks.name(agentId).catch(() => "")) || agentId;
  }

  /** Watches whether the helper still holds the screen for a Bot. */
  #follow(agentId: string): void {
    if (agentId) this.#follows = agentId;
    const follows = this.#since !== null;
    this.#since = this.#clock.now();
    if (!follows) void this.#look();
  }

  async #look(): Promise<void> {
    const status = await this.#helper
      .screenCall("screen.lease", { action: "status" }, 5000)
      .catch(() => null);
    const active = status?.active === true;
    if (active !== this.#held) {
      this.#held = active;
      this.#hooks.using(active, this.#follows);
    }
    const idle = !active && this.#reading === 0 && this.#clock.now() - (this.#since ?? 0) > patience;
    if (idle) this.#since = null;
    else this.#clock.after(tick, () => void this.#look());
  }
}
