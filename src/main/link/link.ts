import { GatewayClient, type GatewayClientOptions, type GatewayPlatform } from "../../gateway/client.ts";
import type { ConnectOptions } from "../../gateway/connect.ts";
import { PROTOCOL_VERSION, refusal } from "../../gateway/protocol.ts";
import { wait } from "../../shared/clock.ts";
import { cloudService } from "../../shared/defaults.ts";
import type { GatewayEvent, LinkState, Place, SessionInit } from "../../shared/records.ts";
import { canonical, cloudOrigin, parseSetup, type SetupInfo, secure, unwrap } from "../../shared/setup.ts";
import { Aside } from "./aside.ts";
import { guarded, type Http, onOrigin, TooLarge } from "./http.ts";
import { deviceHooks, identityOf } from "./identity.ts";
import { approveSelf, attempt, type Outcome, refusedText } from "./join.ts";
import { liveText } from "./live.ts";
import { askLocally, type LocalGateway } from "./local.ts";
import { channelHeader, httpOrigin, Session } from "./session.ts";
import type { Vault } from "./vault.ts";
import { plain, unbrand, unbranded } from "./words.ts";

export interface LinkHooks {
  state(state: LinkState): void;
  event(event: GatewayEvent): void;
}

export interface LinkTools {
  vault: Vault;
  http: Http;
  gateway: GatewayPlatform;
  local: LocalGateway;
  introduction: Pick<
    ConnectOptions,
    "clientName" | "clientDisplayName" | "clientVersion" | "platform" | "deviceFamily"
  >;
}

type Callbacks = Pick<
  GatewayClientOptions,
  "onHelloOk" | "onEvent" | "onClose" | "onReconnectPaused" | "failures"
>;

interface Target {
  url: string;
  headers?: Record<string, string>;
  credentials?: Pick<ConnectOptions, "bootstrapToken" | "token" | "password">;
  caps?: string[];
}

/** The gateway's addresses, and how many were tried in vain. */
interface Road {
  endpoints: string[];
  turn: number;
  /** It was connected and is so no more. */
  lost: boolean;
}

const memberScopes = ["read", "write", "approvals", "questions"].map((scope) => `operator.${scope}`);
const ownerScopes = ["admin", "read", "write", "approvals"].map((scope) => `operator.${scope}`);

const limits = { call: 90_000, aside: 30_000, status: 10_000, file: 120_000 };
const failuresPerEndpoint = 3;
/** After this a gateway that could not be reached is tried again. */
const restMs = 30_000;
const joining = { lasts: 600_000, patient: 30_000, vouched: 2_000, unvouched: 3_000, troubled: 5_000 };

/** The shell's one connection to a gateway, wherever that runs. */
export class Link {
  readonly #tools: LinkTools;
  readonly #hooks: LinkHooks;
  #state: LinkState = { phase: "connecting" };
  #session: Session | undefined;
  #client: GatewayClient | null = null;
  /** The address of the cloud gateway that answers now, or is tried. */
  #endpoint: string | undefined;
  #aside: Aside | null = null;
  /** Counts what was begun: only the newest may go on. */
  #run = 0;

  constructor(tools: LinkTools, hooks: LinkHooks) {
    this.#tools = tools;
    this.#hooks = hooks;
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
    this.#tools.vault.write((keys) => ({ ...keys, place }));
    await this.start();
  }

  fail(reason: string): void {
    this.#set({ phase: "unpaired", reason });
  }

  /** Changes the shown reason while nothing is joined; without one it goes. */
  note(reason?: string): void {
    if (this.#state.phase === "unpaired") this.#set({ phase: "unpaired", ...(reason && { reason }) });
  }

  async reconnect(): Promise<void> {
    if (this.#session || this.place === "local") await this.start();
  }

  /** Connects to the gateway at the chosen place. */
  async start(): Promise<void> {
    if (this.place === "local") return this.#startLocal();
    const current = await this.#begin();
    if (!current()) return;
    const session = this.#session;
    if (!session) return this.#set({ phase: "unpaired" });

    if (this.#state.phase !== "connecting") this.#set({ phase: "connecting" });
    const status = await session.send("/session/status", {}, limits.status).catch(() => null);
    if (!current()) return;
    const { runState } = (status ?? {}) as { runState?: unknown };
    this.#set({ phase: "connecting", waking: runState === "asleep" || runState === "preparing" });
    if (session.descriptor) session.send("/session/warm", { method: "POST" }).catch(() => {});
    await this.#connect(session, current, { endpoints: session.endpoints(), turn: 0, lost: false });
  }

  /**
   * Tries the endpoints in turn, each of them twice at most. A gateway that was lost may only be starting anew: the
   * second time it gets a minute.
   */
  async #connect(session: Session, current: () => boolean, road: Road): Promise<void> {
    let { endpoints, turn, lost } = road;
    const headers = await session.headers("chat");
    if (!current()) return;
    let merge = liveText();
    let opened = false;
    let failures = 0;
    const [url = ""] = endpoints;
    const client = this.#open(
      { url, headers },
      {
        failures: lost && turn >= endpoints.length ? failuresPerEndpoint : 0,
        onHelloOk: () => {
          if (!current()) return;
          merge = liveText();
          opened = true;
          lost = true;
          failures = 0;
          turn = 0;
          session.connected("chat");
          this.#set({ phase: "ready" });
        },
        onEvent: (frame) => {
          if (!current()) return;
          if (frame.event === "halvex.sleep") {
            this.#run += 1;
            void this.#drop();
            this.#set({ phase: "resting" });
          } else this.#tell(merge(frame));
        },
        onClose: () => {
          if (!current()) return;
          if (opened) {
            opened = false;
            this.#set({ phase: "connecting" });
            return;
          }
          failures += 1;
          if (failures < failuresPerEndpoint) return;
          client.stop();
          turn += 1;
          endpoints = [...endpoints.slice(1), url];
          if (turn === 2 * endpoints.length) this.#rest("连不上云端", current);
          else
            this.#connect(session, current, { endpoints, turn, lost }).catch((error) => {
              if (current()) this.#giveUp(plain(error));
            });
        },
        onReconnectPaused: ({ detailCode, reason }) => {
          if (!current()) return;
          const removed = detailCode === refusal.pairingRequired;
          this.#giveUp(removed ? "这台设备被移出了，需要重新连接" : unbrand(reason) || refusedText);
        },
      },
    );
    this.#client = client;
    this.#endpoint = url;
    client.start();
  }

  async #startLocal(): Promise<void> {
    const { local } = this.#tools;
    const current = await this.#begin();
    const running = await local.running();
    if (!current()) return;
    this.#set({ phase: "connecting", waking: !running });
    const token = await local.token().catch(() => null);
    if (!current()) return;
    if (token === null) return this.#giveUp("这台 Mac 上还没装好本机网关");
    let merge = liveText();
    this.#client = this.#open(
      { url: local.socket, credentials: { token } },
      {
        onHelloOk: () => {
          if (!current()) return;
          merge = liveText();
          this.#set({ phase: "ready" });
        },
        onEvent: (frame) => {
          if (current()) this.#tell(merge(frame));
        },
        onClose: () => {
          if (current() && this.#state.phase === "ready") this.#set({ phase: "connecting" });
        },
        onReconnectPaused: ({ reason }) => {
          if (current()) this.#giveUp(unbrand(reason) || "本机网关拒绝了连接");
        },
      },
    );
    this.#client.start();
  }

  /** Joins a gateway with a code; false when that failed or something newer took its place. */
  async pair(code: string): Promise<boolean> {
    const { vault, gateway: platform } = this.#tools;
    const { clock } = platform;
    const current = await this.#begin();
    if (!current()) return false;
    const { setup, grant } = unwrap(code);
    if (!setup && grant) return this.#redeemOnly(grant, current);
    const info = parseSetup(setup, clock.now());
    if (!info) return this.#refuse("连接码不对，请回到连接页重新点一次");
    const url = canonical(info.url);
    if (!secure(url)) return this.#refuse("连接码的地址不安全");

    const session = this.#join(url);
    if (grant && !(await this.#redeem(session, grant, current))) return false;
    const began = clock.now();
    const deadline = info.expiresAtMs ?? began + joining.lasts;
    let vouched = true;
    let waiting = false;
    while (current()) {
      const result = await this.#try(session, url, info);
      if (!current()) return false;
      if (result === "ok") {
        vault.write((keys) => ({ ...keys, gateway: url, cloud: cloudOrigin(url) ?? keys.cloud }));
        await this.start();
        return true;
      }
      if (clock.now() > deadline) return this.#refuse("连接码过期了，请回到连接页刷新一下再点");
      if (result !== "pairing") {
        if (!waiting) return this.#refuse(plain(result));
        await wait(clock, joining.troubled);
        continue;
      }
      waiting = true;
      const outcome: Outcome = vouched
        ? await approveSelf(session, identityOf(vault, "identity").deviceId)
        : "unsupported";
      if (!current()) return false;
      if (outcome === "approved") continue;
      vouched = outcome === "later";
      const patient = vouched && clock.now() - began < joining.patient;
      this.#set({ phase: patient ? "connecting" : "approval", pairing: true });
      await wait(clock, vouched ? joining.vouched : joining.unvouched);
    }
    return false;
  }

  #refuse(reason: string): false {
    this.fail(reason);
    return false;
  }

  async #try(session: Session, url: string, credentials: SetupInfo): Promise<"ok" | "pairing" | Error> {
    const headers = await session.headers("chat", false);
    return attempt(this.#options({ url, headers, credentials }), this.#tools.gateway);
  }

  /** Without a gateway of its own a grant opens the account alone; the caller decides where the Bots live. */
  async #redeemOnly(grant: string, current: () => boolean): Promise<boolean> {
    const { vault } = this.#tools;
    const cloud = vault.read().cloud ?? cloudService;
    const gateway = cloud.replace(/^http/, "ws");
    if (!(await this.#redeem(this.#join(gateway), grant, current))) return false;
    vault.write((keys) => ({ ...keys, gateway, cloud }));
    this.#set({ phase: "connecting", pairing: false });
    return true;
  }

  /** Lets go of the session before, with all that opened it, and begins one for this gateway. */
  #join(gateway: string): Session {
    this.#set({ phase: "connecting", pairing: true });
    this.#tools.vault.write(({ descriptor: _, tokens: __, ...keys }) => keys);
    this.#session?.end();
    this.#session = new Session(gateway, this.#sessionTools);
    return this.#session;
  }

  async #redeem(session: Session, grant: string, current: () => boolean): Promise<boolean> {
    try {
      await session.redeem(grant);
    } catch (error) {
      if (current()) this.fail(plain(error));
      return false;
    }
    return current();
  }

  /** Forgets the gateway. Who this computer is and where the cloud service lives stay known. */
  async unpair(): Promise<void> {
    this.#run += 1;
    const dropped = this.#drop();
    this.#session?.end();
    this.#session = undefined;
    try {
      this.#tools.vault.forget(({ identity, cloud, gateway }) => ({
        ...(identity && { identity }),
        cloud: cloud ?? cloudOrigin(gateway) ?? undefined,
      }));
    } finally {
      this.#set({ phase: "unpaired" });
    }
    await dropped;
  }

  /** Asks the gateway. */
  async call(method: string, params: Record<string, unknown> = {}): Promise<unknown> {
    if (!this.#client || this.#state.phase !== "ready")
      throw new Error(this.place === "local" ? "还没连上这台 Mac 上的网关" : "还没连上云电脑");
    try {
      return await this.#client.request(method, params, { timeoutMs: limits.call });
    } catch (error) {
      throw unbranded(error);
    }
  }

  /** As `call`, on a connection of its own that hears no tool events. */
  async callAside(method: string, params: Record<string, unknown> = {}): Promise<unknown> {
    if (!this.#client || this.#state.phase !== "ready") throw new Error("还没连上网关");
    try {
      if (!this.#aside || this.#aside.closed)
        this.#aside = new Aside(this.#asideOptions(), this.#tools.gateway);
      const client = await this.#aside.ready;
      return await client.request(method, params, { timeoutMs: limits.aside });
    } catch (error) {
      throw unbranded(error);
    }
  }

  #asideOptions = async (): Promise<ConnectOptions> => {
    const { local } = this.#tools;
    if (this.place === "local")
      return this.#options({ url: local.socket, credentials: { token: await local.token() }, caps: [] });
    const url = this.#endpoint;
    if (!url) throw new Error("还没连上云电脑");
    return this.#options({ url, headers: await this.#session?.headers("chat"), caps: [] });
  };

  /** Asks the cloud service, or the gateway on this computer in its place. */
  async request(path: string, init: SessionInit = {}): Promise<unknown> {
    const session = this.#session;
    if (this.place === "local")
      return askLocally(this.#tools.local, path, init, () => {
        if (!session?.descriptor) throw new Error("这项功能要先登录云端账号");
        return session.send(path, init);
      });
    if (!session) throw new Error("还没连接云电脑");
    return session.send(path, init);
  }

  /** A file from the gateway's HTTP side; more than `most` bytes fail with `TooLarge`. */
  async fetch(path: string, most?: number): Promise<Uint8Array> {
    const { local, http } = this.#tools;
    const session = this.#session;
    const near = this.place === "local";
    if (!near && !session) throw new Error("还没连接云电脑");
    const origin = near ? local.http : httpOrigin(this.#endpoint ?? session?.endpoints()[0] ?? "");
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
      throw error instanceof TooLarge ? error : new Error("下载没成功，检查一下网络");
    });
    if (!answer.ok) throw new Error(`下载没成功（${answer.status}）`);
    return answer.bytes;
  }

  /** Ends whatever runs; the answer tells whether this beginning is still the newest. */
  async #begin(): Promise<() => boolean> {
    this.#run += 1;
    const run = this.#run;
    await this.#drop();
    return () => this.#run === run;
  }

  async #drop(): Promise<void> {
    const client = this.#client;
    this.#client = null;
    this.#endpoint = undefined;
    this.#aside?.close();
    this.#aside = null;
    await client?.stopAndWait();
  }

  /** Stays away for a while, or until somebody asks for a new start: what was written meanwhile waits to go out. */
  #rest(reason: string, current: () => boolean): void {
    this.#giveUp(reason);
    this.#tools.gateway.clock.after(restMs, () => {
      if (current()) this.start().catch((error) => this.#giveUp(plain(error)));
    });
  }

  /** Stays away until somebody asks for a new start. */
  #giveUp(reason: string): void {
    void this.#drop();
    this.#set({ phase: "offline", reason });
  }

  #open(target: Target, callbacks: Callbacks): GatewayClient {
    return new GatewayClient({ ...this.#options(target), ...callbacks }, this.#tools.gateway);
  }

  #options({ url, headers, credentials = {}, caps }: Target): ConnectOptions {
    const { vault, introduction } = this.#tools;
    const { bootstrapToken, token, password } = credentials;
    return {
      url,
      ...(bootstrapToken && { bootstrapToken, preferBootstrapToken: true }),
      ...(token && { token }),
      ...(password && { password }),
      ...(headers && { edgeAuthHeaders: headers }),
      ...introduction,
      mode: "ui",
      role: "operator",
      scopes: this.#session?.descriptor?.access === "limited" ? memberScopes : ownerScopes,
      caps: caps ?? ["tool-events", "plugin-approvals"],
      minProtocol: PROTOCOL_VERSION,
      maxProtocol: PROTOCOL_VERSION,
      deviceIdentity: identityOf(vault, "identity"),
      hostDeps: deviceHooks(vault, "identity", url === this.#tools.local.socket ? "local" : "cloud"),
    };
  }

  get #sessionTools() {
    const { vault, http, gateway } = this.#tools;
    return { vault, http, clock: gateway.clock };
  }

  #tell(event: GatewayEvent | null): void {
    if (event) this.#hooks.event(event);
  }

  #set(change: Pick<LinkState, "phase" | "reason" | "waking" | "pairing">): void {
    const { place } = this;
    const { access, capabilities, cloud } = this.#session?.descriptor ?? {};
    this.#state = {
      ...change,
      place,
      ...(place === "cloud" && access !== undefined && { access }),
      ...(capabilities !== undefined && { capabilities }),
      ...(cloud !== undefined && { cloud }),
    };
    if (process.env.HALVEX_DEBUG) console.log("[link]", JSON.stringify({ ...change, place, access }));
    this.#hooks.state(this.#state);
  }
}
