import type { GatewayClient } from "../../src/gateway/client.ts";
import { liveText } from "../../src/gateway/live.ts";
import { type Clock, wait } from "../../src/shared/clock.ts";
import { httpOrigin, toSocket } from "../../src/shared/origins.ts";
import { record } from "../../src/shared/read.ts";
import type { GatewayEvent, LinkState } from "../../src/shared/records.ts";
import { cloudOrigin, parseSetup, secure, unwrap } from "../../src/shared/setup.ts";
import type { Cloud } from "./cloud.ts";
import { type GatewayTools, type Outcome, openGateway } from "./gateway.ts";
import type { PhoneKey, RecordKeeper } from "./record.ts";
import { isPaired } from "./record.ts";

export interface LinkTools extends GatewayTools {
  keeper: RecordKeeper;
  cloud: Cloud;
  key(): Promise<PhoneKey>;
  clock: Clock;
  onState(state: LinkState): void;
  onEvent(event: GatewayEvent): void;
}

const codeMs = 600_000;
const againMs = 2500;
const requestMs = 90_000;

export const badCode = "连接码不对，请回到连接页重新点一次";

/** The phone's one connection: joined with a code, taken up again from what is kept, and left. */
export function createLink(tools: LinkTools) {
  const { keeper, cloud, clock, onState } = tools;
  /** Whatever an older attempt still hears changes nothing. */
  let attempt = 0;
  let client: GatewayClient | undefined;
  let state: LinkState = { phase: isPaired(keeper.read()) ? "connecting" : "unpaired" };

  function write(next: LinkState): void {
    const access = keeper.read().descriptor?.access;
    state = { ...next, ...(access && { access }) };
    onState(state);
  }

  function retire(): number {
    attempt += 1;
    client?.stop();
    client = undefined;
    return attempt;
  }

  /** The address with the tickets that a page can't send as headers. */
  async function addressOf(fallback: string): Promise<string> {
    const tickets = await cloud.headers();
    const { baseUrl } = keeper.read().descriptor ?? {};
    const url = new URL(toSocket(await tools.edges.to(baseUrl ?? fallback)) ?? fallback);
    const ticket = (name: string, header: string) =>
      tickets[header] && url.searchParams.set(name, tickets[header]);
    ticket("halvex_gt", "x-halvex-gateway-ticket");
    ticket("halvex_pt", "x-halvex-port-ticket");
    url.searchParams.set("halvex_ch", "chat");
    return url.href;
  }

  /** Nothing once another attempt has taken its place. */
  async function open(run: number, fallback: string, bootstrapToken?: string): Promise<Outcome | undefined> {
    const url = await addressOf(fallback);
    if (run !== attempt) return undefined;
    const current = () => run === attempt;
    const merged = liveText();
    client?.stop();
    const opened = await openGateway(tools, {
      url,
      bootstrapToken,
      member: keeper.read().descriptor?.access === "limited",
      onReady() {
        if (!current()) return;
        keeper.settle(true);
        write({ phase: "ready" });
      },
      onLost: () => current() && state.phase === "ready" && write({ phase: "connecting" }),
      onEvent({ event, payload }) {
        const told = current() && merged({ event, payload });
        if (told) tools.onEvent(told);
      },
    });
    if (!current()) {
      opened.client.stop();
      return undefined;
    }
    client = opened.client;
    const outcome = await opened.outcome;
    return current() ? outcome : undefined;
  }

  async function resume(): Promise<void> {
    const run = retire();
    keeper.settle(false);
    const { gateway } = keeper.read();
    if (!gateway || !isPaired(keeper.read())) return write({ phase: "unpaired" });
    write({ phase: "connecting" });
    const { runState } = record(await cloud.call("/session/status").catch(() => undefined));
    if (run !== attempt) return;
    if (runState === "asleep" || runState === "preparing") write({ phase: "connecting", waking: true });
    cloud.call("/session/warm", { method: "POST" }).catch(() => {});
    const outcome = await open(run, gateway);
    if (outcome === "pairing") write({ phase: "offline", reason: "这台设备被移出了，需要重新连接" });
    else if (outcome instanceof Error && state.phase !== "ready")
      write({ phase: "offline", reason: outcome.message });
  }

  /** Joins a gateway. A code that is none leaves a joined gateway as it is. */
  async function pair(code: string): Promise<void> {
    const { setup, grant } = unwrap(code);
    const info = parseSetup(setup, clock.now());
    if (!info || !secure(info.url)) {
      if (!isPaired(keeper.read())) write({ phase: "unpaired", reason: badCode });
      return;
    }
    const { url, bootstrapToken, expiresAtMs = clock.now() + codeMs } = info;
    const run = retire();
    keeper.trial();
    write({ phase: "connecting", pairing: true });
    keeper.write(({ key, cloud }) => ({ key, gateway: url, cloud: cloudOrigin(url) ?? cloud }));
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
      write({ phase, reason: (error as Error).message });
    }
  }

  return {
    get: () => state,
    resume,
    pair,
    /** Leaves the gateway; while another is being joined, gives that up and goes back. */
    unpair(): void {
      retire();
      if (state.pairing) keeper.settle(false);
      else keeper.write(({ key, cloud }) => ({ key, cloud }));
      if (isPaired(keeper.read())) void resume();
      else write({ phase: "unpaired" });
    },
    /** Says why something did not lead anywhere; a joined gateway stays as it is. */
    refuse(reason: string): void {
      if (!isPaired(keeper.read())) write({ phase: "unpaired", reason });
    },
    async call(method: string, params: unknown = {}): Promise<unknown> {
      if (!client || state.phase !== "ready") throw new Error("还没连上云电脑");
      return client.request(method, params, { timeoutMs: requestMs });
    },
  };
}

export type Link = ReturnType<typeof createLink>;
