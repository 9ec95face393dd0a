import type { GatewayClient } from "../../src/gateway/client.ts";
import { liveText } from "../../src/gateway/live.ts";
import { seeingThrough } from "../../src/gateway/through.ts";
import { type Clock, wait } from "../../src/shared/clock.ts";
import { removedReason } from "../../src/shared/link.ts";
import { guarded, httpOrigin, toSocket } from "../../src/shared/origins.ts";
import { record } from "../../src/shared/read.ts";
import type { GatewayEvent, LinkState } from "../../src/shared/records.ts";
import { messageOf } from "../../src/shared/scrub.ts";
import { cloudOrigin, parseSetup, secure, unwrap } from "../../src/shared/setup.ts";
import type { Cloud } from "./cloud.ts";
import { type GatewayTools, type Outcome, openGateway } from "./gateway.ts";
import type { PhoneKey, RecordKeeper } from "./record.ts";
import { isPaired } from "./record.ts";

interface LinkTools extends GatewayTools {
  keeper: RecordKeeper;
  cloud: Cloud;
  key(): Promise<PhoneKey>;
  clock: Clock;
  onState(state: LinkState): void;
  onEvent(event: GatewayEvent): void;
}

const codeMs = 600_000;
const againMs = 2500;
/** A store that takes longer keeps nobody out. */
const keepMs = 3000;
const requestMs = 90_000;

const badCode = "连接码不对，请回到连接页重新点一次";
/** A phone's page may open no plain connection. */
const unguarded = "这个网关的地址只在家里的网络里用，没有加密，手机连不上。换一个 wss:// 地址的连接码";

/** The phone's one connection: joined with a code, taken up again from what is kept, and left. */
export function createLink(tools: LinkTools) {
  const { keeper, cloud, clock, onState } = tools;
  const through = seeingThrough(clock);
  /** Whatever an older attempt still hears changes nothing. */
  let attempt = 0;
  let client: GatewayClient | undefined;
  /** Lets go of whoever waits for the current attempt. */
  let release = () => {};
  let resuming: Promise<void> | undefined;
  let state: LinkState = { phase: isPaired(keeper.read()) ? "connecting" : "unpaired" };

  function write(next: LinkState): void {
    const access = keeper.read().descriptor?.access;
    state = { ...next, ...(access && { access }) };
    if (next.pairing || next.phase === "unpaired") through.tell(false);
    else if (next.phase === "ready") through.tell(true);
    onState(state);
  }

  function retire(): number {
    attempt += 1;
    client?.stop();
    client = undefined;
    resuming = undefined;
    release();
    return attempt;
  }

  /** The address with the tickets that a page can't send as headers. */
  async function addressOf(fallback: string): Promise<string> {
    const tickets = await cloud.headers();
    const named = toSocket(keeper.read().descriptor?.baseUrl);
    const base = named && secure(named) ? named : fallback;
    const url = new URL(toSocket(await tools.edges.to(base)) ?? base);
    const ticket = (name: string, header: string) =>
      tickets[header] && url.searchParams.set(name, tickets[header]);
    ticket("halvex_gt", "x-halvex-gateway-ticket");
    ticket("halvex_pt", "x-halvex-port-ticket");
    url.searchParams.set("halvex_ch", "chat");
    return url.href;
  }

  /** Nothing once another attempt has taken its place. */
  async function open(run: number, fallback: string, bootstrapToken?: string): Promise<Outcome | undefined> {
    const current = () => run === attempt;
    let merge = liveText();
    let greeted = false;
    let linked = false;
    client?.stop();
    const opened = await openGateway(tools, {
      address: () => addressOf(fallback),
      // Where the tickets are at fault the cloud service says so, and they are renewed.
      onShut: () => current() && void cloud.call("/session/status").catch(() => {}),
      bootstrapToken,
      member: keeper.read().descriptor?.access === "limited",
      async onReady() {
        if (!current()) return;
        merge = liveText();
        greeted = true;
        linked = true;
        // A code is good for one time, and whoever sees that they are in may end the page at once.
        await Promise.race([keeper.settle(true), wait(clock, keepMs)]);
        if (current() && linked) write({ phase: "ready" });
      },
      onLost() {
        linked = false;
        if (current() && state.phase === "ready") write({ phase: "connecting" });
      },
      onUnknown: () => current() && greeted && write({ phase: "offline", reason: removedReason }),
      onEvent({ event, payload }) {
        const told = current() && merge({ event, payload });
        if (told) tools.onEvent(told);
      },
    });
    if (!current()) {
      opened.client.stop();
      return undefined;
    }
    client = opened.client;
    const retired = new Promise<undefined>((done) => {
      release = () => done(undefined);
    });
    return Promise.race([retired, opened.outcome]);
  }

  async function takeUp(): Promise<void> {
    const run = retire();
    keeper.settle(false);
    const { gateway } = keeper.read();
    if (!gateway || !isPaired(keeper.read())) return write({ phase: "unpaired" });
    write({ phase: "connecting" });
    void wake(run);
    const outcome = await open(run, gateway);
    if (outcome === "pairing") write({ phase: "offline", reason: removedReason });
    else if (outcome instanceof Error && state.phase !== "ready")
      write({ phase: "offline", reason: messageOf(outcome) });
  }

  /** Nothing waits for the cloud service here: it may never answer. */
  async function wake(run: number): Promise<void> {
    cloud.call("/session/warm", { method: "POST" }).catch(() => {});
    const { runState } = record(await cloud.call("/session/status").catch(() => undefined));
    const asleep = runState === "asleep" || runState === "preparing";
    if (asleep && run === attempt && state.phase === "connecting")
      write({ phase: "connecting", waking: true });
  }

  /** Takes up the connection again. Whoever asks while that is under way waits for the same. */
  function resume(): Promise<void> {
    if (resuming) return resuming;
    const running = takeUp().finally(() => {
      if (resuming === running) resuming = undefined;
    });
    resuming = running;
    return running;
  }

  /** Says why something did not lead anywhere; a gateway that is joined, or being joined, stays as it is. */
  function refuse(reason: string): void {
    if (state.phase === "unpaired") write({ phase: "unpaired", reason });
  }

  /** Joins a gateway. A code that is none leaves a joined gateway as it is. */
  async function pair(code: string): Promise<void> {
    const { setup, grant } = unwrap(code);
    const info = parseSetup(setup, clock.now());
    if (!info || !secure(info.url)) return refuse(badCode);
    if (!guarded(new URL(httpOrigin(info.url)))) return refuse(unguarded);
    const { url, bootstrapToken, expiresAtMs = clock.now() + codeMs } = info;
    const run = retire();
    keeper.trial();
    write({ phase: "connecting", pairing: true });
    // A gateway without accounts is no place to sign in.
    keeper.write(({ key, cloud }) => ({ key, gateway: url, cloud: (grant && cloudOrigin(url)) || cloud }));
    try {
      if (grant) {
        const descriptor = await cloud.exchange(httpOrigin(url), { grant });
        if (run !== attempt) return;
        keeper.write((record) => ({ ...record, descriptor }));
      }
      while (clock.now() < expiresAtMs) {
        const outcome = await open(run, url, bootstrapToken);
        if (outcome === undefined || outcome === "ok") return;
        if (outcome !== "pairing") throw outcome;
        const { deviceId } = await tools.key();
        const asked = await cloud
          .call("/session/pair", { method: "POST", body: { deviceId } })
          .catch(() => null);
        if (run !== attempt) return;
        // Without an answer it is up to the owner.
        write({ phase: asked ? "connecting" : "approval", pairing: true });
        await wait(clock, againMs);
        if (run !== attempt) return;
      }
      throw new Error("连接码过期了，请回到连接页刷新一下再点");
    } catch (error) {
      if (run !== attempt) return;
      retire();
      keeper.settle(false);
      // A gateway joined before is still there to go back to.
      const phase = isPaired(keeper.read()) ? "offline" : "unpaired";
      write({ phase, reason: messageOf(error) });
    }
  }

  return {
    get: () => state,
    resume,
    /** For whatever needs the connection; it must not end the joining of another gateway. */
    async reconnect(): Promise<void> {
      if (!state.pairing) await resume();
    },
    /** The network is back, and nobody has to wait any longer. */
    async hurry(): Promise<void> {
      if (state.phase === "offline") await resume();
      else client?.hurry();
    },
    pair,
    /** Leaves the gateway; while another is being joined, gives that up and goes back. */
    unpair(): void {
      retire();
      if (state.pairing) keeper.settle(false);
      else keeper.write(({ key, cloud }) => ({ key, cloud }));
      if (isPaired(keeper.read())) void resume();
      else write({ phase: "unpaired" });
    },
    refuse,
    /** Asks the gateway; where the link breaks before the answer comes, again once it is back. */
    call: (method: string, params: unknown = {}): Promise<unknown> =>
      through.ask(method, async () => {
        if (!client || state.phase !== "ready") throw new Error("还没连上云电脑");
        return client.request(method, params, { timeoutMs: requestMs });
      }),
  };
}
