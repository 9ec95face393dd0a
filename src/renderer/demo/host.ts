/*
 * Builds a complete host inside the page, with no shell or cloud behind it. A desk carries scene,
 * flags, clock and push to the device parts, while the simulated world answers gateway and cloud
 * requests. Their members are merged into one table of handlers, which createHost reaches by
 * channel name. Events go the other way, through push to whoever subscribed to the channel.
 */
import { channels, type Handlers, type Host, listeners } from "../../shared/channels.ts";
import { createHost } from "../../shared/host.ts";
import { record, worded } from "../../shared/read.ts";
import type { SessionInit, VaultItem } from "../../shared/records.ts";
import { version } from "../../shared/version.ts";
import { type Desk, later, thisPage } from "./desk.ts";
import { createApprovals, type SceneCard } from "./device/approvals.ts";
import { demoBrowser } from "./device/browser.ts";
import { dictationMembers } from "./device/dictation.ts";
import { fileMembers } from "./device/downloads.ts";
import { createPlace } from "./device/gateway-place.ts";
import { meetingMembers } from "./device/meetings.ts";
import { screenMembers } from "./device/screen.ts";
import { settingsMembers } from "./device/settings.ts";
import { updateMembers } from "./device/update.ts";
import { createVault } from "./device/vault.ts";
import { createLink } from "./link.ts";
import { drawScenery } from "./scenery.ts";
import type { CloudReply, WorldOptions } from "./world/contract.ts";
import { createWorld } from "./world/world.ts";

/** What a page plays in its own way. */
interface Play {
  answer?: WorldOptions["answer"];
  /** The approval cards that wait in a scene. */
  cards?(scene: string, vault: readonly VaultItem[]): SceneCard[];
}

/** The whole host in the page itself, on the simulated world; a reload starts it anew. */
export function demoHost(
  scene: string,
  { address, storage, clock } = thisPage(),
  { answer, cards }: Play = {},
): Host {
  const heard = new Map<string, Set<(value: unknown) => void>>();
  const desk: Desk = {
    scene,
    flags: address.searchParams,
    clock,
    push(key, ...[value]) {
      // The listeners are copied first, so one may unsubscribe while it is told. Each gets its own
      // clone and can't change what another sees.
      for (const listener of [...(heard.get(channels[key]) ?? [])]) listener(structuredClone(value));
    },
  };

  // Outside a browser, as in the tests, there is no window to draw in.
  if (globalThis.window && !desk.flags.has("picturesfail")) drawScenery(window);
  const vault = createVault(desk);
  const approvals = createApprovals(desk, vault.items, cards);
  const world = createWorld({
    clock,
    random: Math.random,
    emit: (event) => desk.push("event", event),
    scene,
    latency: 80,
    ask: approvals.ask,
    answer,
    samplePage: (name) => new URL(`../assets/demo-pages/${name}.html`, import.meta.url).href,
  });
  const browser = demoBrowser(desk);
  // Place and link need each other. The arrow looks up link only when it is called, so createPlace
  // must not call it while it is still being built.
  const place = createPlace(desk, () => link.retell());
  const link = createLink(desk, place.status);

  const handlers: Handlers = {
    ...link.members,
    ...place.members,
    ...approvals.members,
    ...vault.members,
    ...updateMembers(desk),
    ...settingsMembers(storage),
    ...fileMembers(desk, world),
    ...screenMembers(desk),
    ...dictationMembers(desk),
    ...meetingMembers(desk),
    // Browser requests go to the simulated browser and skip the rewording that the world's errors
    // get.
    call: async (method, params = {}) =>
      method === "browser.request" ? browser.request(params) : world.request(method, params).catch(inWords),
    watch: browser.watch,
    session: async (path, init) => settled(await askCloud(path, init)),
    copy: (text) => navigator.clipboard.writeText(text).catch(() => {}),
    info: () => ({
      version,
      platform: "darwin",
      shellVersion: "",
      packaged: false,
      device: "Halvex 的 MacBook Air",
    }),
    async mcpLogin({ url, name }) {
      const { hostname } = new URL(url);
      const id = `mcp-${hostname.split(".")[0]}`;
      return later(desk, 1500, () => ({ state: "connected", id, name: name || hostname, tools: 12 }));
    },
    popOut(id) {
      window.open(`?demo=chat&solo=${encodeURIComponent(id)}`, "_blank", "width=480,height=760");
    },
    quickHide() {},
    quickSize() {},
    quickOpen() {},
    reportTray() {},
  };

  /** The page list takes its time, and fails where the address asks for it. */
  async function askCloud(path: string, init?: SessionInit): Promise<CloudReply> {
    const reply = await world.cloud(path, init);
    // The link goes down only once the cloud has accepted the restart.
    if (path.startsWith("/session/restart") && reply.status === 200) link.restart();
    if (path !== "/session/pages") return reply;
    return later(desk, 900, () =>
      address.search.includes("pagesfail") ? { status: 504, body: "云端没有回结果" } : reply,
    );
  }

  // Handlers are keyed by member name, but calls arrive by channel name, so the table is turned
  // over here.
  const answers = new Map<string, (...args: unknown[]) => unknown>(
    Object.entries(handlers).map(([key, answer]) => [
      channels[key as keyof Handlers],
      answer as (...args: unknown[]) => unknown,
    ]),
  );

  return createHost("demo", channels, listeners, {
    // Copies, as the shell's channels make them: nobody changes what the other side holds.
    invoke: async (channel, args) => structuredClone(await answers.get(channel)?.(...structuredClone(args))),
    subscribe(channel, listener) {
      // The first listener creates the set for its channel. The same function added twice is held
      // once, and one stop removes it.
      const all = heard.get(channel) ?? new Set();
      heard.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
  });
}

/** A gateway names what it lacks for programs; here only a person reads it. */
function inWords({ message }: Error): never {
  // Only a message that begins with the gateway's phrase is changed: "unknown method: x" becomes
  // "演示里没有 x". Others are thrown on with their text as it was.
  throw new Error(message.replace(/^unknown method: /, "演示里没有 "));
}

const refusals: Record<number, string> = {
  403: "没有权限",
  404: "云端还不支持这个操作",
  410: "这台设备已经被移除了",
};

/**
 * Turns a reply into a value or an error. A missing body becomes null. For failures the fixed
 * wording by status wins, then a text body, then the body's reason, and last a general sentence
 * with the status: 404 takes the table's words, 504 with a text body shows that text.
 */
function settled({ status, body }: CloudReply): unknown {
  if (status < 300) return body ?? null;
  throw new Error(
    refusals[status] ??
      (typeof body === "string" ? body : worded(record(body).reason) || `云端出错了（${status}）`),
  );
}
