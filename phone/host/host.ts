import { channels, type Handlers, type Host, listeners, type Pushes } from "../../src/shared/channels.ts";
import type { Clock } from "../../src/shared/clock.ts";
import { defaultLocal } from "../../src/shared/defaults.ts";
import { createHost } from "../../src/shared/host.ts";
import { parseSetup, secure, unwrap } from "../../src/shared/setup.ts";
import { version } from "../../src/shared/version.ts";
import { createCloud } from "./cloud.ts";
import { deviceHooks, deviceKeys } from "./device-keys.ts";
import { createEdges } from "./edges.ts";
import type { DeviceFacts } from "./gateway.ts";
import { createLink } from "./pairing.ts";
import type { RecordKeeper } from "./record.ts";
import { createSignIn, type SignInTools } from "./sign-in.ts";

export interface PhoneParts extends Pick<SignInTools, "browse" | "closeBrowse" | "apple"> {
  /** Whoever asks for anything waits until the record is read; a page can show what it kept before that. */
  keeper: Promise<RecordKeeper>;
  clock: Clock;
  storage: Pick<Storage, "getItem" | "setItem">;
  fetch: typeof fetch;
  WebSocket: typeof WebSocket;
  userAgent: string;
  /** The device's own name and system, where the application around the page tells. */
  about?(): Promise<DeviceFacts>;
  copy(text: string): Promise<void>;
  /** Follows a link within the application, which may have been opened by it just now. */
  route(link: string): void;
  /** Asks the person before a link joins a gateway. */
  confirm(host: string): Promise<boolean>;
}

export interface PhoneHost extends Host {
  /** Takes a link or a code that reached the application. */
  arrive(link: string): Promise<void>;
  /** The network is back. */
  hurry(): Promise<void>;
  appleSignIn?(): Promise<void>;
}

/** Links that came while the person was asked about another one are not asked about. */
const deafMs = 1000;

const foreign = "这个登录不是这台手机刚发起的，没有用它。请在这里重新点「连接」";

const system = (userAgent: string): string => {
  const [, major, minor] = /OS (\d+)_(\d+)/.exec(userAgent) ?? [];
  return major ? `iOS ${major}.${minor}` : "iOS";
};

interface DeedParts extends Omit<PhoneParts, "keeper"> {
  keeper: RecordKeeper;
  tell<K extends keyof Pushes>(key: K, value: Pushes[K]): void;
}

/** What the host does once the record is there. */
function createDeeds(parts: DeedParts) {
  const { keeper, clock, userAgent, about, tell } = parts;
  const guessed = { device: /iPad/.test(userAgent) ? "iPad" : "iPhone", system: system(userAgent) };
  const told = about?.().catch(() => guessed) ?? Promise.resolve(guessed);
  const facts = () => told;

  const edges = createEdges(parts);
  const cloud = createCloud({ keeper, edges, clock });
  const key = deviceKeys(keeper);
  const link = createLink({
    ...parts,
    edges,
    cloud,
    key,
    facts,
    hooks: deviceHooks(keeper, key),
    onState: (state) => tell("stateChanged", state),
    onEvent: (event) => tell("event", event),
  });
  const signIn = createSignIn({ ...parts, edges, facts, arrive: (end) => void arrive(end) });

  let deaf = false;

  /** Any web page can make a link to a stranger's gateway, or to a stranger's account at the same one. */
  async function join(code: string): Promise<void> {
    const { url = "" } = parseSetup(unwrap(code).setup, clock.now()) ?? {};
    if (!secure(url)) return link.pair(code);
    if (deaf) return;
    deaf = true;
    const wanted = await parts.confirm(new URL(url).host).catch(() => false);
    clock.after(deafMs, () => {
      deaf = false;
    });
    if (wanted) await link.pair(code);
  }

  async function arrive(text: string): Promise<void> {
    if (!URL.canParse(text)) return join(text);
    const { protocol, host, searchParams } = new URL(text);
    if (protocol === "halvexbot:" && /^(template|settings|apps|bot)$/.test(host)) {
      parts.route(text);
      return;
    }
    const code = searchParams.get("code");
    const challenge = searchParams.get("challenge");
    if (code === null || challenge === null) return join(code ?? text);
    if (signIn.matches(challenge)) await link.pair(code);
    else link.refuse(foreign);
  }

  const handlers: Partial<Handlers> = {
    state: link.get,
    pair: (code) => void link.pair(code),
    peek: () => null,
    signIn: signIn.begin,
    reopen: signIn.reopen,
    cancelSignIn: signIn.cancel,
    copy: (text) => parts.copy(text).catch(() => {}),
    unpair: link.unpair,
    reconnect: link.reconnect,
    call: link.call,
    session: cloud.call,
    save: async () => {
      throw new Error("手机上还存不了文件，到电脑上存");
    },
    info: () => ({ version, platform: "ios", shellVersion: "", packaged: true, device: "" }),
    local: () => defaultLocal,
    setLocal: () => defaultLocal,
    vaultList: () => [],
    decide: () => {},
    watch(on) {
      if (on) tell("watched", { type: "phase", phase: "ended", reason: "手机上还看不到画面，到电脑上看" });
    },
  };
  if (link.get().phase === "connecting") queueMicrotask(link.resume);
  return {
    answers: new Map(
      Object.entries(handlers).map(([name, answer]) => [
        channels[name as keyof Handlers] as string,
        answer as (...args: unknown[]) => unknown,
      ]),
    ),
    arrive,
    hurry: link.hurry,
    appleSignIn: async () => link.pair(await signIn.apple()),
  };
}

/** The host interface within the page itself: no shell stands behind a phone. */
export function createPhoneHost(parts: PhoneParts): PhoneHost {
  const heard = new Map<string, Set<(value: unknown) => void>>();
  const tell: DeedParts["tell"] = (key, value) => {
    for (const listener of [...(heard.get(channels[key]) ?? [])]) listener(value);
  };
  const deeds = parts.keeper.then((keeper) => createDeeds({ ...parts, keeper, tell }));
  const host = createHost("mobile", channels, listeners, {
    async invoke(channel, args) {
      const answer = (await deeds).answers.get(channel);
      if (!answer) throw new Error("这台设备上用不了这个");
      return answer(...args);
    },
    subscribe(channel, listener) {
      const all = heard.get(channel) ?? new Set();
      heard.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
  });
  return {
    ...host,
    arrive: async (link) => (await deeds).arrive(link),
    hurry: async () => (await deeds).hurry(),
    ...(parts.apple && { appleSignIn: async () => (await deeds).appleSignIn() }),
  };
}
