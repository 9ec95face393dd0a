import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { type Clock, wait } from "../../shared/clock.ts";
import { cloudService } from "../../shared/defaults.ts";
import { isTooDeep } from "../../shared/read.ts";
import type { Place, PlaceStatus, SessionInit } from "../../shared/records.ts";
import { isFull, writeStored } from "../disk.ts";
import type { ReachableGateway } from "../link/local-answers.ts";
import { type Dial, dialer, systemProxy, targetOf } from "../net/dial.ts";
import { type Answer, createHttp } from "../net/http.ts";
import type { Programs } from "../programs.ts";
import { detach, launchAgent, run } from "./agent.ts";
import { exchange } from "./exchange.ts";
import { addressesAt, type HostLayout } from "./layout.ts";
import { shorten } from "./log.ts";
import { freeShift, isTaken } from "./ports.ts";
import { assemble, copyFolder, findBundle } from "./program.ts";
import { agentDescription, exported, movedTo, runnerScript } from "./texts.ts";
import { claim, handOver, isOthers, namesakes } from "./whose.ts";

export interface LocalGatewaySetting {
  layout: HostLayout;
  clock: Clock;
  /** Folders in which the gateway may have come with the application, the best one first. */
  bundles: (string | undefined)[];
  /** The folder of the gateway's program during development. */
  source: string;
  /** The system's answer, such as "PROXY host:port". */
  proxyFor(url: string): Promise<string>;
  platform?: string;
  tools: Programs["host"];
  uid?: number;
  /** Where the application lies; empty where that can't be told for long. */
  application?: string;
}

/** What the cloud service gives this computer, so that its gateway may use models and connectors. */
export interface Credential {
  credential: string;
  /** The relay's address, which ends in "/relay". */
  relay: string;
  /** Whose Bots it is for; those of others that lived here are laid aside. */
  account?: string | undefined;
}

const limits = { control: 8_000, ready: 5_000 };
/** How often is looked whether this computer has come into another network. */
const lookAround = 60_000;

const readText = (path: string): string | null => {
  try {
    return readFileSync(path, "utf8").trim();
  } catch {
    return null;
  }
};

/** The gateway on this computer: installed, refreshed, started and watched. */
export class LocalGateway implements ReachableGateway {
  readonly state: string;
  /** The file of the relay credential. */
  readonly credential: string;
  readonly #setting: Required<LocalGatewaySetting>;
  readonly #layout: HostLayout;
  readonly #agent;
  readonly #exchange;
  readonly #ask;
  #installing = false;

  constructor(setting: LocalGatewaySetting) {
    const { layout, clock } = setting;
    this.#setting = {
      platform: process.platform,
      uid: process.getuid?.() ?? 501,
      application: "",
      ...setting,
    };
    this.#layout = layout;
    this.state = layout.state;
    this.credential = layout.credential;
    this.#agent = launchAgent(layout, { ...this.#setting, ...this.#setting.tools });
    this.#exchange = exchange(layout.folder);
    this.#ask = createHttp(this.guard(dialer(async () => "DIRECT")), clock);
  }

  /** What its script adds to the usual ports. */
  get #shift(): number {
    return Number(exported(this.#script, "HALVEX_PORT_SHIFT") ?? this.#layout.portShift);
  }
  get #script(): string {
    return readText(this.#layout.runner) ?? "";
  }
  get socket(): string {
    return addressesAt(this.#shift).socket;
  }
  get http(): string {
    return addressesAt(this.#shift).http;
  }

  /**
   * Another person of this computer may have taken its place: whoever listens there would be told the token, and with
   * it could read all chats.
   */
  guard(dial: Dial): Dial {
    return async (target) => {
      const { host, port } = target;
      const { http, control } = addressesAt(this.#shift);
      const near = [http, control].includes(`http://${host}:${port}`);
      if (near && !(await this.#agent.listens(port))) throw new Error(`connect ECONNREFUSED ${host}:${port}`);
      return dial(target);
    };
  }

  async token(): Promise<string> {
    return (await readFile(this.#layout.token, "utf8")).trim();
  }

  async control(path: string, init: SessionInit = {}): Promise<unknown> {
    const answer = await this.#order(path, init, limits.control).catch(() => {
      throw new Error("本机网关没有回应");
    });
    const { ok, status, text } = answer;
    if (!ok) throw new Error(`本机网关回了 ${status}：${text.slice(0, 200)}`);
    try {
      const value = text === "" ? null : JSON.parse(text);
      if (!isTooDeep(value)) return value;
    } catch {
      // no JSON
    }
    throw new Error(`本机网关回了 ${status}：${text.slice(0, 200)}`);
  }

  /** The control server obeys whoever has the gateway's token, which other people and web pages don't. */
  async #order(path: string, { method, body }: SessionInit, limit: number): Promise<Answer> {
    return this.#ask(new URL(path, addressesAt(this.#shift).control), {
      method,
      limit,
      headers: {
        authorization: `Bearer ${await this.token()}`,
        ...(body !== undefined && { "content-type": "application/json" }),
      },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
  }

  running(): Promise<boolean> {
    return this.#order("/ready", {}, limits.ready).then(
      ({ ok }) => ok,
      () => false,
    );
  }

  async status(place: Place): Promise<PlaceStatus> {
    return { place, installed: this.installed, running: await this.running(), awake: this.awake };
  }

  /** The person wants this computer kept awake. */
  get awake(): boolean {
    return existsSync(this.#layout.awake);
  }

  get installed(): boolean {
    const { runner, token, command, plist } = this.#layout;
    return [runner, token, command, plist].every((file) => existsSync(file));
  }

  /** This computer can run a gateway, for one came with the application. */
  get possible(): boolean {
    return this.#setting.platform === "darwin" && this.#bundle !== null;
  }

  get #bundle() {
    return findBundle(this.#setting.bundles);
  }

  /** The system knows the background agent as this version describes it. */
  get #described(): boolean {
    return readText(this.#layout.plist) === agentDescription(this.#layout).trim();
  }

  shortenLog(): void {
    shorten(this.#layout.log);
  }

  /** What is installed is not what came with this version, or an interrupted refresh left it standing still. */
  async outdated(): Promise<boolean> {
    const { stamp } = this.#layout;
    const bundle = this.#bundle;
    if (this.#setting.platform !== "darwin") return false;
    if (!this.installed) return bundle !== null;
    if (bundle && bundle.stamp !== readText(stamp)) return true;
    return !this.#described || !(await this.#agent.loaded()) || this.#displaced();
  }

  /** Another person's gateway has its place. */
  async #displaced(): Promise<boolean> {
    return (await isTaken(this.#shift)) && !(await this.#listens());
  }
  #listens(): Promise<boolean> {
    return this.#agent.listens(Number(new URL(addressesAt(this.#shift).control).port));
  }

  /** Goes with this computer into other networks, as long as the application runs. */
  follow(): void {
    const { clock } = this.#setting;
    const look = () =>
      void this.#lookAround()
        .catch((error) => console.error("[host]", error.message))
        .then(() => clock.after(lookAround, look));
    look();
  }

  /** Bots at work are only disturbed where the gateway's way out leads nowhere any more, and there is another. */
  async #lookAround(): Promise<void> {
    const { application } = this.#setting;
    if (!this.installed || this.#installing) return;
    if (readText(this.#layout.application) !== application)
      writeStored(this.#layout.application, application);
    const before = exported(this.#script, "HTTPS_PROXY");
    const { script, proxy, origin } = await this.#here();
    if (script === this.#script) return;
    const leads = (way?: string | null) =>
      dialer(async () => (way ? `PROXY ${new URL(way).host}` : "DIRECT"))(targetOf(new URL(origin))).then(
        (socket) => Boolean(socket.destroy()),
        () => false,
      );
    if ((await leads(before)) || !(await leads(proxy))) return;
    await this.restart();
  }

  /** Its script for where this computer is now. */
  async #here() {
    const script = this.#script;
    const { origin } = new URL(exported(script, "HALVEX_MODEL_BASE") ?? cloudService);
    const proxy = await systemProxy(this.#setting.proxyFor, origin);
    return { script: movedTo(proxy, script), proxy, origin };
  }

  /** Keeps for this account what is here since a version that didn't ask whose it is. */
  claim(account: string): void {
    claim(this.#layout, account);
  }

  /** Whose Bots have lived here, of those accounts that can't be told apart by their name. */
  namesakes(name: string): ReturnType<typeof namesakes> {
    return namesakes(this.#layout, name);
  }

  /** Another account's chats and files are kept for when that comes back. */
  async #workFor(account: string): Promise<void> {
    if (isOthers(this.#layout, account)) await this.#agent.stop();
    handOver(this.#layout, account);
  }

  /** Installs or refreshes the gateway and waits until it runs. When that fails, the one before runs on. */
  async install(credential: () => Promise<Credential>, progress: (step: string) => void): Promise<void> {
    if (this.#setting.platform !== "darwin") throw new Error("只有在 Mac 上，Bot 才能住在这台电脑里");
    this.#installing = true;
    try {
      progress("准备目录");
      const { folder, state, log, app } = this.#layout;
      for (const one of [folder, state, dirname(log)]) mkdirSync(one, { recursive: true, mode: 0o700 });
      this.#exchange.settle();
      mkdirSync(app, { recursive: true, mode: 0o700 });
      await this.#refresh(credential, progress);
    } catch (error) {
      await this.#restore();
      throw isFull(error) ? new Error("磁盘满了，腾出一些空间再试一次", { cause: error }) : error;
    } finally {
      this.#installing = false;
    }
    this.#exchange.accept();
  }

  async #refresh(credential: () => Promise<Credential>, progress: (step: string) => void): Promise<void> {
    const { layout, tools, proxyFor, uid, application } = this.#setting;
    const making = this.#exchange.begin();
    const { runtime, fresh } = await this.#makeProgram(making, progress);
    if (!existsSync(layout.token)) writeStored(layout.token, randomBytes(32).toString("hex"));

    progress("向云端领本机凭据");
    const issued = await credential();
    if (issued.account !== undefined) await this.#workFor(issued.account);
    writeStored(layout.credential, issued.credential);
    const origin = issued.relay.replace(/\/relay\/?$/, "");
    const proxy = await systemProxy(proxyFor, origin);
    const shift = (await this.#listens()) ? this.#shift : await freeShift(layout.portShift, uid);
    const script = runnerScript(layout, { runtime, origin, proxy, shift }, tools);
    writeStored(join(making, "run.sh"), script, 0o700);
    writeStored(layout.application, application);

    const described = this.#described;
    if (fresh || !described) await this.#agent.stop();
    this.#exchange.commit();
    if (!described) writeStored(layout.plist, agentDescription(layout));

    progress("启动本机网关");
    await this.#agent.start();
    progress("等网关准备好（第一次约半分钟）");
    await this.#ready(90, "本机网关没起来");
  }

  async #makeProgram(making: string, progress: (step: string) => void) {
    const { layout, source, proxyFor, tools } = this.#setting;
    const bundle = this.#bundle;
    if (!bundle) {
      const ways = { source, progress, proxyFor: (url: string) => systemProxy(proxyFor, url) };
      return { runtime: await assemble(layout, ways), fresh: false };
    }
    const { runtime, command, stamp } = layout;
    const fresh = readText(stamp) !== bundle.stamp || !existsSync(runtime) || !existsSync(command);
    if (fresh) {
      progress("准备本机网关的程序");
      for (const part of ["node", "app"]) {
        await copyFolder(tools.cp, join(bundle.root, part), join(making, part));
        // What came from the web with the application is marked so, and the system may refuse to start it alone.
        await run(tools.xattr, ["-dr", "com.apple.quarantine", join(making, part)]).catch(() => {});
      }
      writeStored(join(making, "bundle.stamp"), bundle.stamp);
    }
    return { runtime, fresh };
  }

  /** After a failure: the gateway that ran before runs again. */
  async #restore(): Promise<void> {
    try {
      const reverted = this.#exchange.revert();
      if (reverted) await this.#agent.stop();
      if (this.installed && !(await this.#agent.loaded())) await this.#agent.start();
    } catch (error) {
      console.error("[host] could not restore:", (error as Error).message);
    }
  }

  start(): Promise<void> {
    return this.#agent.start();
  }

  /** Stops it and takes back what it had of the cloud service that was left. Its program and its chats stay. */
  async leave(): Promise<void> {
    if (this.#setting.platform !== "darwin") return;
    const { plist, runner, credential, demoBuild } = this.#layout;
    this.#exchange.accept();
    rmSync(plist, { force: true }); // else the system starts it again at the next login
    rmSync(runner, { force: true });
    if (!demoBuild) rmSync(credential, { force: true });
    await this.#agent.stop();
  }

  async restart(): Promise<void> {
    if (this.installed) writeStored(this.#layout.runner, `${(await this.#here()).script}\n`, 0o700);
    await this.#agent.start();
    await wait(this.#setting.clock, 3000);
    await this.#ready(60, "重启后本机网关没起来");
  }

  async #ready(tries: number, failure: string): Promise<void> {
    const { clock, layout } = this.#setting;
    for (let left = tries; left > 0; left--) {
      if (await this.running()) return;
      if (!this.installed) break; // its person has left meanwhile
      await wait(clock, 2000);
    }
    throw new Error(`${failure}，日志在 ${layout.log.replace(layout.home, "~")}`);
  }

  /** Keeps this computer awake while the gateway runs, or no longer. */
  async setAwake(on: boolean): Promise<boolean> {
    const { awake } = this.#layout;
    const { caffeinate, pkill } = this.#setting.tools;
    const pid = await this.#agent.pid();
    if (on) writeFileSync(awake, "");
    else rmSync(awake, { force: true });
    if (pid !== null) {
      await run(pkill, ["-f", `^${caffeinate} -i -w ${pid}$`]).catch(() => {});
      if (on) detach(caffeinate, ["-i", "-w", String(pid)]);
    }
    return this.awake;
  }
}
