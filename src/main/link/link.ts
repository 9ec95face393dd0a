import { GatewayClient, type GatewayPlatform } from "../../gateway/client.ts";
import type { ConnectOptions } from "../../gateway/connect.ts";
import { liveText } from "../../gateway/live.ts";
import { operatorScopes, PROTOCOL_VERSION, refusal } from "../../gateway/protocol.ts";
import { seeingThrough, seenThrough } from "../../gateway/through.ts";
import { cloudService } from "../../shared/defaults.ts";
import { removedReason } from "../../shared/link.ts";
import { astray, guarded, httpOrigin, onOrigin } from "../../shared/origins.ts";
import { record } from "../../shared/read.ts";
import type { GatewayEvent, LinkState, Place, SessionInit } from "../../shared/records.ts";
import { accountless } from "../../shared/scrub.ts";
import { cloudOrigin } from "../../shared/setup.ts";
import { unlinked } from "../../shared/unheard.ts";
import { messageOf, plain, unbrand, unbranded } from "../net/error-texts.ts";
import { type Http, TooLarge } from "../net/http.ts";
import { awaitGreeting } from "./comeback.ts";
import { endJoining, type Joining, JoiningKeys, keptAfterLeaving, living } from "./connection-keys.ts";
import { Failover } from "./failover.ts";
import { deviceHooks, identityOf } from "./identity.ts";
import type { SealedKeyStore } from "./key-store.ts";
import { askLocally, type ReachableGateway } from "./local-answers.ts";
import { approveSelf, pairWith, readInvitation, refusedText } from "./pairing.ts";
import { channelHeader, Session } from "./session.ts";
import { SideConnection } from "./side.ts";

export interface LinkHooks {
  state(state: LinkState): void;
  event(event: GatewayEvent): void;
}

interface LinkTools {
  vault: SealedKeyStore;
  http: Http;
  gateway: GatewayPlatform;
  local: ReachableGateway;
  introduction: Pick<
    ConnectOptions,
    "clientName" | "clientDisplayName" | "clientVersion" | "platform" | "deviceFamily"
  >;
}

/** How the joining of a gateway ended; with a reason when that failed and what was joined before still is. */
interface Joined {
  joined: boolean;
  reason?: string;
}

interface ConnectSetting {
  url: string;
  /** Absent for the gateway on this computer. */
  session?: Session;
  headers?: Record<string, string>;
  credentials?: Pick<ConnectOptions, "bootstrapToken" | "token" | "password">;
  caps?: string[];
}

/** Clocks that differ by less are the same to a person, in ms. */
const onTime = 5000;
const limits = { call: 90_000, side: 30_000, status: 10_000, file: 120_000 };
/** After this a gateway that could not be reached is tried again. */
const restMs = 30_000;
/** So often a computer that rests is looked after. */
const lookMs = 60_000;

const lockedTexts = {
  closed:
    "系统的钥匙串没有打开，读不出上次的连接。退出后重新打开 Halvex Bot，再问到钥匙串时允许它，就会接着连上",
  foreign: "这台电脑的钥匙串打不开上次的连接，重新连接一次",
};

/** The gateway answers, but knows this device's login no longer. */
const signedOut = (error: Error | undefined) => /response: (401|410)$/.test(error?.message ?? "");

/** The shell's one connection to a gateway, wherever that runs. */
export class Link {
  readonly #tools: LinkTools;
  readonly #hooks: LinkHooks;
  readonly #through: ReturnType<typeof seeingThrough>;
  #state: LinkState = { phase: "connecting" };
  #session: Session | undefined;
  #client: Pick<GatewayClient, "request" | "stopAndWait" | "ahead"> | null = null;
  /** The address of the cloud gateway that answers now, or is tried. */
  #endpoint: () => string | undefined = () => undefined;
  #side: SideConnection | null = null;
  /** Counts what was begun: only the newest may go on. */
  #run = 0;
  /** Ends the wait for a gateway that is gone. */
  #leave = () => {};
  /** The gateway greeted, but has let nobody in since. */
  #inVain = false;
  /** People saw the sign-in screen when they began to join: there are no Bots to go back to. */
  #outside = false;
  /** When the cloud computer went to sleep. */
  #restedAt = 0;

  constructor(tools: LinkTools, hooks: LinkHooks) {
    this.#tools = tools;
    this.#hooks = hooks;
    this.#through = seeingThrough(tools.gateway.clock);
  }

  get place(): Place {
    return this.#tools.vault.read().place ?? "cloud";
  }

  get state(): LinkState {
    return this.#state;
  }

  get session(): Session | undefined {
    return this.#session;
  }

  /** At start: takes up what was joined before, without connecting. */
  restore(): void {
    const { gateway } = this.#tools.vault.read();
    if (gateway) this.#session ??= new Session(gateway, this.#sessionTools);
    else if (this.place === "cloud") this.#state = { phase: "unpaired" };
  }

  async usePlace(place: Place): Promise<void> {
    if (place !== this.#state.place) this.#through.tell(false);
    this.#tools.vault.write((keys) => living(place, keys));
    if (!this.#state.pairing) await this.start();
  }

  fail(reason: string): void {
    this.#set({ phase: "unpaired", reason });
  }

  /** Changes the reason on the sign-in screen; without one it goes. False when people don't see that screen. */
  note(reason?: string): boolean {
    const seen = this.#state.phase === "unpaired";
    if (seen) this.#set({ phase: "unpaired", ...(reason && { reason }) });
    return seen;
  }

  async reconnect(): Promise<void> {
    if (this.joined && !this.#state.pairing) await this.start();
  }

  get joined(): boolean {
    return this.#session !== undefined || this.place === "local";
  }

  /** Connects to the gateway at the chosen place. */
  async start(): Promise<void> {
    const { vault } = this.#tools;
    if (this.place === "local") return this.#startLocal();
    const current = await this.#begin();
    if (!current()) return;
    const session = this.#session;
    const { locked } = vault;
    if (locked)
      return this.#set({ phase: "unpaired", reason: lockedTexts[locked], locked: locked === "closed" });
    if (!session) return this.#set({ phase: "unpaired" });

    if (this.#state.phase !== "connecting") this.#set({ phase: "connecting" });
    const status = await session.send("/session/status", {}, limits.status).catch(() => null);
    if (!current()) return;
    const { runState } = (status ?? {}) as { runState?: unknown };
    this.#set({ phase: "connecting", waking: runState === "asleep" || runState === "preparing" });
    if (session.descriptor) session.send("/session/warm", { method: "POST" }).catch(() => {});
    this.#connect(session);
  }

  #connect(session: Session): void {
    let merge = liveText();
    const connection = new Failover(
      {
        addresses: session.endpoints(),
        options: async (url) => this.#options({ url, session, headers: await session.headers("chat") }),
        platform: this.#tools.gateway,
      },
      {
        connected: () => {
          merge = liveText();
          session.connected("chat");
          this.#arrived();
        },
        event: (frame) => {
          if (frame.event !== "halvex.sleep") return this.#tell(merge(frame));
          this.#run += 1;
          void this.#drop();
          this.#set({ phase: "resting" });
          this.#awaitWaking();
        },
        lost: () => {
          this.#set({ phase: "connecting" });
          this.#awaitReturn();
        },
        refused: ({ detailCode, reason }) => {
          const removed = detailCode === refusal.pairingRequired;
          if (removed && this.#tools.vault.read().moved) return void this.#introduce(session);
          this.#giveUp(removed ? removedReason : unbrand(reason) || refusedText);
        },
        unreachable: (error) => this.#rest(signedOut(error) ? "这台设备需要重新登录" : "连不上云端"),
        unready: (error) => this.#rest(plain(error)),
      },
    );
    this.#client = connection;
    this.#endpoint = () => connection.url;
  }

  /** The cloud service vouches for a computer that took over this connection from another one. */
  async #introduce(session: Session): Promise<void> {
    const current = await this.#begin();
    const { deviceId } = identityOf(session.keys, "identity", "cloud");
    const outcome = await approveSelf(session, deviceId);
    if (!current()) return;
    if (outcome === "approved") await this.start();
    else if (outcome === "later") this.#rest("连不上云端");
    else this.#giveUp("这台电脑是从另一台搬来的，重新连接一次");
  }

  async #startLocal(): Promise<void> {
    const { local, gateway } = this.#tools;
    const current = await this.#begin();
    const running = await local.running();
    if (!current()) return;
    this.#set({ phase: "connecting", waking: !running });
    const token = await local.token().catch(() => null);
    if (!current()) return;
    if (token === null) return this.#giveUp("这台 Mac 上还没装好本机网关");
    let merge = liveText();
    const client = new GatewayClient(
      {
        ...this.#options({ url: local.socket, credentials: { token } }),
        onHelloOk: () => {
          merge = liveText();
          this.#arrived();
        },
        onEvent: (frame) => this.#tell(merge(frame)),
        onClose: () => {
          if (this.#state.phase !== "ready") return;
          this.#set({ phase: "connecting" });
          this.#awaitReturn();
        },
        onReconnectPaused: ({ reason }) => this.#giveUp(unbrand(reason) || "本机网关拒绝了连接"),
      },
      gateway,
    );
    this.#client = client;
    client.start();
    if (!running) this.#awaitReturn();
  }

  #arrived(): void {
    this.#leave();
    this.#inVain = false;
    if (this.place === "cloud")
      this.#tools.vault.write((keys) => (keys.moved ? { ...keys, moved: undefined } : keys));
    this.#set({ phase: "ready" });
  }

  /** Joins a gateway with a code, unless that fails or something newer takes its place. */
  async pair(code: string): Promise<Joined> {
    const { vault } = this.#tools;
    if (!this.#state.pairing) this.#outside = this.#state.phase === "unpaired";
    const { joining } = vault.read();
    const noted = joining?.code === code ? joining : undefined;
    const current = await this.#begin(noted);
    if (!current()) return { joined: false };
    try {
      return { joined: await this.#join(code, current, noted) };
    } catch (error) {
      if (!current()) return { joined: false };
      endJoining(vault);
      const reason = plain(error);
      if (this.joined && !this.#outside) {
        this.#rest(reason);
        return { joined: false, reason };
      }
      this.fail(reason);
      return { joined: false };
    }
  }

  /** Goes on with what an earlier run of the application has noted of it, if anything. */
  async #join(code: string, current: () => boolean, noted?: Joining): Promise<boolean> {
    const { vault, gateway: platform, http } = this.#tools;
    const { clock } = platform;
    const cloud = vault.read().cloud ?? cloudService;
    const since = noted?.since ?? clock.now();
    const { gateway, setup, grant } = readInvitation(code, since, cloud);
    this.#set({ phase: noted ? "approval" : "connecting", pairing: true });
    const keys = new JoiningKeys(vault, gateway, noted);
    const session = new Session(gateway, { keys, http, clock });
    if (grant && !noted) await session.redeem(grant);
    if (!current()) return false;
    if (setup) {
      const options = async () => {
        const headers = await session.headers("chat", false);
        // Whoever was allowed meanwhile is known by their key alone.
        const credentials = clock.now() > (setup.expiresAtMs ?? Number.POSITIVE_INFINITY) ? {} : setup;
        return this.#options({ url: gateway, session, headers, credentials });
      };
      const waiting = (on: "owner" | "cloud") => {
        // A store that is locked would be set aside, and the former gateway with it.
        if (!vault.locked) keys.note(code, since);
        this.#set({ phase: on === "owner" ? "approval" : "connecting", pairing: true });
      };
      const { deviceId } = identityOf(keys, "identity", "cloud");
      const again = noted !== undefined;
      const setting = { session, setup, deviceId, again, platform, options, current, waiting };
      if (!(await pairWith(setting))) return false;
    }
    this.#session?.end();
    // A gateway without accounts is no place to sign in.
    const service = keys.read().descriptor && cloudOrigin(gateway);
    keys.write((stored) => ({ ...stored, gateway, ...(service && { cloud: service }) }));
    keys.commit();
    this.#session = session;
    // A grant alone opens the account: the caller decides where the Bots live.
    if (setup) await this.start();
    else this.#set({ phase: "connecting", pairing: false });
    return true;
  }

  /** Forgets the gateway. False when only the joining of another one was given up. */
  async unpair(): Promise<boolean> {
    const joining = this.#state.pairing === true && this.joined;
    if (joining && !this.#outside) {
      await this.start();
      return false;
    }
    this.#run += 1;
    endJoining(this.#tools.vault);
    const dropped = this.#drop();
    try {
      if (!joining) {
        this.#session?.end();
        this.#session = undefined;
        this.#tools.vault.forget(keptAfterLeaving);
      }
    } finally {
      this.#set({ phase: "unpaired" });
    }
    await dropped;
    return !joining;
  }

  /** Asks the gateway; where the link breaks before the answer comes, again once it is back. */
  async call(method: string, params: Record<string, unknown> = {}): Promise<unknown> {
    try {
      return await this.#through.ask(method, async () => {
        if (!this.#client || this.#state.phase !== "ready")
          throw new Error(unlinked + (this.place === "local" ? "这台 Mac 上的网关" : "云电脑"));
        return this.#client.request(method, params, { timeoutMs: limits.call });
      });
    } catch (error) {
      throw unbranded(error);
    }
  }

  /** As `call`, on a connection of its own that hears no tool events. */
  async callAside(method: string, params: Record<string, unknown> = {}): Promise<unknown> {
    if (!this.#client || this.#state.phase !== "ready") throw new Error("还没连上网关");
    try {
      if (!this.#side || this.#side.closed)
        this.#side = new SideConnection(this.#sideOptions(), this.#tools.gateway);
      const client = await this.#side.ready;
      return await client.request(method, params, { timeoutMs: limits.side });
    } catch (error) {
      throw unbranded(error);
    }
  }

  #sideOptions = async (): Promise<ConnectOptions> => {
    const { local } = this.#tools;
    if (this.place === "local")
      return this.#options({ url: local.socket, credentials: { token: await local.token() }, caps: [] });
    const url = this.#endpoint();
    if (!url) throw new Error("还没连上云电脑");
    const session = this.#session;
    return this.#options({ url, session, headers: await session?.headers("chat"), caps: [] });
  };

  /**
   * Asks the cloud service, or the gateway on this computer in its place. Where the answer got lost, it is asked again, if
   * that changes nothing more.
   */
  async request(path: string, init: SessionInit = {}): Promise<unknown> {
    const session = this.#session;
    if (astray(path)) throw new Error("云端没说清是哪一个，没有去动它");
    const send = (session: Session) =>
      seenThrough(this.#tools.gateway.clock, path, init, () => session.send(path, init));
    if (this.place === "local")
      return askLocally(this.#tools.local, path, init, () => {
        if (!session) throw new Error(accountless);
        return send(session);
      });
    if (!session) throw new Error("还没连接云电脑");
    return send(session);
  }

  /** A file from the gateway's HTTP side; more than `most` bytes fail with `TooLarge`. */
  async fetch(path: string, most?: number): Promise<Uint8Array> {
    const { local, http } = this.#tools;
    const session = this.#session;
    const near = this.place === "local";
    if (!near && !session) throw new Error("还没连接云电脑");
    const origin = near ? local.http : httpOrigin(this.#endpoint() ?? session?.endpoints()[0] ?? "");
    const url = onOrigin(origin, path);
    if (!url) throw new Error("这个文件的地址不在网关上，没有去取");
    const headers: Record<string, string> = near
      ? { authorization: `Bearer ${await local.token()}` }
      : ((await session?.headers("chat", false)) ?? {});
    const answer = await http(url, {
      headers: guarded(url) ? headers : { [channelHeader]: "chat" },
      limit: limits.file,
      most,
    }).catch((error) => {
      if (!(error instanceof TooLarge)) throw new Error("下载没成功，检查一下网络");
      throw most === undefined ? new Error("文件太大，下载不了") : error;
    });
    if (!answer.ok) throw new Error(`下载没成功（${answer.status}）`);
    return answer.bytes;
  }

  /** Ends whatever runs, but for a joining that goes on; the answer tells whether this beginning is still the newest. */
  async #begin(joining?: Joining): Promise<() => boolean> {
    this.#run += 1;
    endJoining(this.#tools.vault, joining);
    const run = this.#run;
    await this.#drop();
    return () => this.#run === run;
  }

  async #drop(): Promise<void> {
    this.#leave();
    const client = this.#client;
    this.#client = null;
    this.#endpoint = () => undefined;
    this.#side?.close();
    this.#side = null;
    await client?.stopAndWait();
  }

  /** Stays away for a while, or until somebody asks for a new start: what was written meanwhile waits to go out. */
  #rest(reason: string): void {
    const run = this.#run;
    this.#giveUp(reason);
    this.#awaitReturn();
    this.#tools.gateway.clock.after(restMs, () => {
      if (this.#run === run) this.start().catch((error) => this.#giveUp(plain(error)));
    });
  }

  /** Begins anew as soon as the gateway is back. */
  #awaitReturn(): void {
    const { local, gateway } = this.#tools;
    const session = this.#session;
    const near = this.place === "local";
    this.#leave();
    if (this.#inVain || !(near || session)) return;
    const addresses = near ? [local.socket] : (session?.endpoints() ?? []);
    const headers = near ? {} : { ...session?.descriptor?.headers, [channelHeader]: "chat" };
    this.#leave = awaitGreeting(gateway, addresses, headers, () => {
      this.#inVain = true;
      this.start().catch((error) => this.#giveUp(plain(error)));
    });
  }

  /** A cloud computer that rests may be woken by another device, or for a routine. */
  #awaitWaking(): void {
    const { clock } = this.#tools.gateway;
    const run = this.#run;
    this.#restedAt = clock.now();
    const look = async () => {
      if (this.#run !== run) return;
      await this.look();
      if (this.#run === run) clock.after(lookMs, look);
    };
    clock.after(lookMs, look);
  }

  /** Connects when the computer that rested is awake. The question wakes nobody. */
  async look(): Promise<void> {
    const { clock } = this.#tools.gateway;
    // At first it may still be falling asleep, and a connection would keep it awake.
    if (this.#state.phase !== "resting" || clock.now() - this.#restedAt < lookMs) return;
    const run = this.#run;
    const status = await this.#session?.send("/session/status", {}, limits.status).catch(() => null);
    if (this.#run !== run || record(status).runState !== "running") return;
    await this.start().catch((error) => this.#giveUp(plain(error)));
  }

  /** Stays away until somebody asks for a new start. */
  #giveUp(reason: string): void {
    void this.#drop();
    this.#set({ phase: "offline", reason });
  }

  #options({ url, session, headers, credentials = {}, caps }: ConnectSetting): ConnectOptions {
    const { vault, introduction } = this.#tools;
    const { bootstrapToken, token, password } = credentials;
    const place = session ? "cloud" : "local";
    const keys = session?.keys ?? vault;
    const { access } = (session ?? this.#session)?.descriptor ?? {};
    return {
      url,
      ...(bootstrapToken && { bootstrapToken, preferBootstrapToken: true }),
      ...(token && { token }),
      ...(password && { password }),
      ...(headers && { edgeAuthHeaders: headers }),
      ...introduction,
      mode: "ui",
      role: "operator",
      scopes: operatorScopes(access === "limited"),
      caps: caps ?? ["tool-events", "plugin-approvals"],
      minProtocol: PROTOCOL_VERSION,
      maxProtocol: PROTOCOL_VERSION,
      deviceIdentity: identityOf(keys, "identity", place),
      hostDeps: deviceHooks(keys, "identity", place),
    };
  }

  get #sessionTools() {
    const { vault, http, gateway } = this.#tools;
    return { keys: vault, http, clock: gateway.clock };
  }

  #tell(event: GatewayEvent | null): void {
    try {
      if (event) this.#hooks.event(event);
    } catch (error) {
      console.error(`[link] ${event?.event} was not taken:`, messageOf(error)); // none may end the application
    }
  }

  #set(change: Pick<LinkState, "phase" | "reason" | "locked" | "waking" | "pairing">): void {
    const { place } = this;
    const { access, capabilities, cloud } = this.#session?.descriptor ?? {};
    const ahead = change.phase === "ready" ? (this.#client?.ahead ?? 0) : 0;
    this.#state = {
      ...change,
      place,
      ...(Math.abs(ahead) > onTime && { ahead }),
      ...(place === "cloud" && this.#session && { origin: this.#session.origin }),
      ...(place === "cloud" && access !== undefined && { access }),
      ...(capabilities !== undefined && { capabilities }),
      ...(cloud !== undefined && { cloud }),
    };
    if (process.env.HALVEX_DEBUG) console.log("[link]", JSON.stringify({ ...change, place, access }));
    if (change.pairing || change.phase === "unpaired") this.#through.tell(false);
    else if (change.phase === "ready") this.#through.tell(true);
    this.#hooks.state(this.#state);
  }
}
