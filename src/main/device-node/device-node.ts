import type { GatewayPlatform } from "../../gateway/client.ts";
import type { ConnectOptions } from "../../gateway/connect.ts";
import { PROTOCOL_VERSION, refusal, TooLarge } from "../../gateway/protocol.ts";
import type { InvokeRequest, InvokeResult } from "../../shared/calls.ts";
import { wait } from "../../shared/clock.ts";
import { bridgeCommands } from "../../shared/commands.ts";
import { list, record, records, string } from "../../shared/read.ts";
import type { NodeStatus } from "../../shared/records.ts";
import { parseSetup } from "../../shared/setup.ts";
import { Failover } from "../link/failover.ts";
import { deviceHooks, identityOf } from "../link/identity.ts";
import type { SealedKeyStore } from "../link/key-store.ts";
import type { Link } from "../link/link.ts";
import type { ReachableGateway } from "../link/local-answers.ts";
import { messageOf } from "../net/error-texts.ts";
import { invokeReader, writeResult } from "./answer.ts";

export interface NodeTools {
  link: Pick<Link, "place" | "session" | "state" | "call">;
  vault: SealedKeyStore;
  gateway: GatewayPlatform;
  local: ReachableGateway;
  /** Only a Mac has what the Bots may use. */
  mac: boolean;
  introduction(): Promise<
    Pick<ConnectOptions, "clientName" | "clientDisplayName" | "clientVersion" | "platform" | "deviceFamily">
  >;
  /** Answers a Bot's call; never fails. */
  invoke(request: InvokeRequest): Promise<InvokeResult>;
  state(status: NodeStatus): void;
}

type Opened = "ok" | "pairing" | "stale";

const patience = 40_000;
const pairing = { tries: 5, pause: 1_500 };
/** A stumble of the gateway costs the Bots this computer no longer than that; each further one twice as long. */
const pause = { first: 30_000, most: 10 * 60_000 };
const mostWidenings = 5;
/** An answer that did not arrive is sent again after so long, while the call's time lasts. */
const again = 1_000;

const notJoined = "本机能力通道没连上";

/** This computer as a device that the Bots may use, on a connection of its own beside the link. */
export class NodeLink {
  readonly #tools: NodeTools;
  #status: NodeStatus = "off";
  #client: Failover | null = null;
  /** This computer's name at the gateway: each gateway has another for it. */
  #deviceId = "";
  #read = invokeReader();
  /** Counts what was begun: only the newest may go on. */
  #run = 0;
  /** How long to wait after the next failure. */
  #pause = pause.first;

  constructor(tools: NodeTools) {
    this.#tools = tools;
  }

  /** Joins the gateway that the link has reached, unless that is done or under way. */
  async attach(): Promise<void> {
    const { mac, link } = this.#tools;
    if (!mac || this.#status === "online" || this.#status === "connecting") return;
    if (link.place === "cloud" && !link.session?.descriptor) return;
    this.#run += 1;
    const run = this.#run;
    const current = () => this.#run === run;
    this.#set("connecting");
    try {
      await this.#join(current);
    } catch (error) {
      if (current()) this.#fail(messageOf(error));
    }
  }

  async detach(): Promise<void> {
    const dropped = this.#drop();
    if (this.#status !== "failed" && this.#status !== "off") this.#set("off");
    await dropped;
  }

  #set(status: NodeStatus): void {
    this.#status = status;
    this.#tools.state(status);
  }

  #fail(reason: string): void {
    if (process.env.HALVEX_DEBUG) console.log("[node] failed", reason);
    void this.#drop();
    this.#set("failed");
    const { link, gateway } = this.#tools;
    if (link.state.access === "limited") return;
    const run = this.#run;
    gateway.clock.after(this.#pause, () => {
      if (this.#run === run && link.state.phase === "ready") void this.attach();
    });
    this.#pause = Math.min(2 * this.#pause, pause.most);
  }

  async #drop(): Promise<void> {
    this.#run += 1;
    const client = this.#client;
    this.#client = null;
    await client?.stopAndWait();
  }

  async #join(current: () => boolean): Promise<void> {
    const { link, vault } = this.#tools;
    const { deviceId } = identityOf(vault, "nodeIdentity", link.place);
    if (deviceId !== this.#deviceId) this.#read = invokeReader();
    this.#deviceId = deviceId;
    const near = link.place === "local";
    const hooks = deviceHooks(vault, "nodeIdentity", link.place);
    const known = !near && (await hooks.loadDeviceAuthToken({ deviceId, role: "node" })) !== null;
    let opened: Opened = near || known ? await this.#open(current) : "pairing";
    if (opened === "pairing" && !near) {
      if (link.state.access === "limited") throw new Error("你是成员，这台电脑的本机能力要主人来开");
      const token = await this.#bootstrap();
      opened = await this.#open(current, token);
      if (opened === "pairing") {
        await this.#approve(deviceId);
        opened = await this.#open(current, token);
      }
    }
    if (opened === "pairing") throw new Error(notJoined);
    if (opened !== "ok") return;
    this.#pause = pause.first;
    await this.#widen(deviceId, current);
  }

  /** One beginning: let in, asked to pair first, or overtaken by something newer. */
  async #open(current: () => boolean, bootstrapToken?: string): Promise<Opened> {
    if (!current()) return "stale";
    const { link, local, gateway } = this.#tools;
    const { session } = link;
    const near = link.place === "local";
    if (!near && !session) return "stale";
    let settled = false;
    let cancel = () => {};
    let client: Failover | undefined;
    try {
      const opened = await new Promise<Opened>((done, fail) => {
        cancel = gateway.clock.after(patience, () => fail(new Error("本机能力通道连接超时")));
        const end = (reason: string) => {
          if (settled && current()) this.#fail(reason);
          else fail(new Error(reason));
        };
        client = new Failover(
          {
            addresses: near ? [local.socket] : (session?.endpoints() ?? []),
            options: (url) => this.#options(url, bootstrapToken),
            platform: gateway,
          },
          {
            connected: () => {
              if (!current()) return done("stale");
              session?.connected("node");
              this.#set("online");
              done("ok");
            },
            event: ({ event, payload }) => {
              if (event === "node.invoke.request" && current()) void this.#answer(payload);
            },
            lost: () => {
              if (current()) this.#set("connecting");
            },
            refused: ({ detailCode, reason }) => {
              if (detailCode === refusal.pairingRequired && !settled) done("pairing");
              else end(reason || "被拒绝了");
            },
            unreachable: () => end(notJoined),
            unready: (error) => end(messageOf(error)),
          },
        );
        this.#client = client;
      });
      settled = opened === "ok";
      return current() ? opened : "stale";
    } finally {
      cancel();
      if (!settled) await client?.stopAndWait();
    }
  }

  async #options(url: string, bootstrapToken?: string): Promise<ConnectOptions> {
    const { link, vault, local, introduction } = this.#tools;
    const near = link.place === "local";
    return {
      url,
      ...(near && { token: await local.token() }),
      ...(bootstrapToken && { bootstrapToken, preferBootstrapToken: true }),
      ...(!near && { edgeAuthHeaders: await link.session?.headers("node") }),
      ...(await introduction()),
      mode: "node",
      role: "node",
      scopes: [],
      caps: [...new Set(bridgeCommands.map((command) => command.split(".")[0] ?? ""))],
      commands: [...bridgeCommands],
      permissions: {},
      minProtocol: PROTOCOL_VERSION,
      maxProtocol: PROTOCOL_VERSION,
      deviceIdentity: identityOf(vault, "nodeIdentity", link.place),
      hostDeps: deviceHooks(vault, "nodeIdentity", link.place),
    };
  }

  async #bootstrap(): Promise<string> {
    const { link, vault } = this.#tools;
    const { gateway: publicUrl } = vault.read();
    const answer = await link.call("device.pair.setupCode", {
      bootstrapProfile: "node",
      ...(publicUrl && { publicUrl }),
    });
    const setup = parseSetup(string(record(answer).setupCode), 0); // new, whatever the clock here says
    if (!setup?.bootstrapToken) throw new Error("拿不到本机能力的配对码");
    return setup.bootstrapToken;
  }

  /** Lets this device in by the word of the link, which is in already. */
  async #approve(deviceId: string): Promise<void> {
    const { link, gateway } = this.#tools;
    for (let tried = 0; tried < pairing.tries; tried += 1) {
      const { pending } = record(await link.call("device.pair.list"));
      const knock = records(pending).find((one) => one.deviceId === deviceId);
      if (string(knock?.requestId)) {
        await link.call("device.pair.approve", { requestId: knock?.requestId });
        return;
      }
      await wait(gateway.clock, pairing.pause);
    }
    throw new Error("找不到本机能力的配对请求");
  }

  /** Has the gateway accept every command that this device offers. */
  async #widen(deviceId: string, current: () => boolean, tried = 1): Promise<void> {
    const { link, gateway } = this.#tools;
    if (link.state.access === "limited") return;
    try {
      for (const one of list(record(await link.call("node.pair.list")).pending).map(record)) {
        if (one.nodeId !== deviceId || !string(one.requestId)) continue;
        await link.call("node.pair.approve", { requestId: one.requestId });
      }
    } catch {
      if (tried === mostWidenings) return;
      gateway.clock.after(pause.first, () => current() && void this.#widen(deviceId, current, tried + 1));
    }
  }

  async #answer(payload: unknown): Promise<void> {
    const { gateway, invoke } = this.#tools;
    const { nodeId, request } = this.#read(payload);
    const asker = this.#deviceId;
    const endsAt = gateway.clock.now() + request.timeoutMs;
    let result = writeResult(request.id, nodeId, await invoke(request));
    // Another gateway may have been joined meanwhile: the answer is none of its business.
    while (asker === this.#deviceId) {
      try {
        if (!this.#client) throw new Error(notJoined);
        await this.#client.request("node.invoke.result", result);
        return;
      } catch (error) {
        if (process.env.HALVEX_DEBUG) console.log("[node] result failed", messageOf(error));
        if (error instanceof TooLarge) {
          const message = "结果太大，传不回去，缩小范围再试";
          result = writeResult(request.id, nodeId, { ok: false, code: "TOO_LARGE", message });
        }
        if (gateway.clock.now() + again >= endsAt) return;
        await wait(gateway.clock, again);
      }
    }
  }
}
