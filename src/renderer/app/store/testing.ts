import { channels, type Host, listeners, type PushKey } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import { createHost } from "../../../shared/host.ts";
import type { LinkState, SessionInit } from "../../../shared/records.ts";
import { heldClock } from "../../demo/world/held-clock.ts";
import { createWorld } from "../../demo/world/world.ts";
import type { Locks } from "../surroundings/locks.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import type { PageWindow } from "../surroundings/window.ts";
import type { CoreOptions } from "./core.ts";
import { createStore } from "./store.ts";

type Params = Record<string, unknown>;

/** Answers in place of the world, which `real` asks, with other parameters if need be. */
export type Answer = (params: Params, real: (params?: Params) => Promise<unknown>) => unknown;

interface Windowed {
  /** Windows of one device share it. */
  storage?: ReturnType<typeof memoryStorage>;
  link?: LinkState;
  /** It is not the main window. */
  quiet?: boolean;
  /** The disk is full. */
  full?: boolean;
  /** Where files wait; without it they end with the window. */
  files?: Map<string, string | undefined>;
  /** By gateway method, cloud path or host member. */
  answers?: Record<string, Answer>;
}

/** Lets whatever waits for no timer run to its end. */
export async function settled(): Promise<void> {
  for (let turn = 0; turn < 200; turn++) await Promise.resolve();
}

interface Simulated<S> {
  scene?: string;
  start?: number;
  latency?: number;
  /** The store of each window; the desktop's unless told otherwise. */
  make?(options: CoreOptions): S;
}

/** One simulated gateway for any number of windows, whose time passes when it is told to. */
export function simulate<S = ReturnType<typeof createStore>>({
  scene = "chat",
  start = Date.UTC(2026, 10, 27, 3),
  latency = 0,
  make = createStore as (options: CoreOptions) => S,
}: Simulated<S> = {}) {
  const clock = heldClock(start);
  const pushes = new Set<(key: PushKey, value: unknown) => void>();
  const push = (key: PushKey, value: unknown) => {
    for (const one of [...pushes]) one(key, structuredClone(value));
  };
  /** By the storage that a device's windows share: each lock's last holder. */
  const holders = new WeakMap<object, Map<string, Promise<unknown>>>();
  /** By the same: what each window hears of the keys that the others write. */
  const readers = new WeakMap<object, Set<(key: string) => void>>();
  let drawn = 0;
  const random = () => {
    drawn = (drawn + 0.618_034) % 1;
    return drawn;
  };
  const world = createWorld({ clock, random, scene, latency, emit: (event) => push("event", event) });

  async function askCloud(path: string, init?: SessionInit): Promise<unknown> {
    const { status, body } = await world.cloud(path, init);
    if (status >= 300) throw new Error(`云端出错了（${status}）`);
    return body;
  }

  return {
    clock,
    world,
    /** Tells every window. */
    push,

    async pass(ms: number): Promise<void> {
      await settled();
      for (let left = ms; left > 0; left -= 100) {
        clock.pass(Math.min(left, 100));
        await settled();
      }
    },

    /** A window with a store of its own, connected unless told otherwise. */
    async open({
      storage = memoryStorage(),
      link: first,
      quiet = false,
      full = false,
      files = new Map(),
      answers = {},
    }: Windowed = {}) {
      let link: LinkState = first ?? { phase: "ready", place: "cloud" };
      const seat = { focused: true, visible: true };
      let gone = false;
      const alive: Clock = {
        now: clock.now,
        after: (ms, run) => clock.after(ms, () => gone || run()),
      };
      const gotFocus: (() => void)[] = [];
      const gotStored: ((key: string) => void)[] = [];
      const hearStored = (key: string) => {
        for (const listener of gotStored) listener(key);
      };
      const windows = readers.get(storage) ?? new Set();
      readers.set(storage, windows.add(hearStored));
      const tellOthers = async (key: string) => {
        await undefined;
        for (const hear of [...windows]) if (hear !== hearStored) hear(key);
      };
      const shared: typeof storage = Object.assign(Object.create(storage), {
        setItem(key: string, value: string) {
          storage.setItem(key, value);
          tellOthers(key);
        },
        removeItem(key: string) {
          storage.removeItem(key);
          tellOthers(key);
        },
      });
      const calls: { name: string; params: Params }[] = [];
      const notices: { title: string; body: string }[] = [];
      let openNotice = () => {};

      const ask = async (name: string, params: Params, world: (params: Params) => Promise<unknown>) => {
        const real = (changed = params) => world(changed);
        if (gone) return new Promise(() => {});
        calls.push({ name, params });
        const answer = answers[name];
        return structuredClone(await (answer ? answer(params, real) : real()));
      };
      const invoke = async (channel: string, args: unknown[]): Promise<unknown> => {
        const [name, more] = structuredClone(args) as [string, Params | undefined];
        if (channel === channels.state) return link;
        if (channel === channels.session) return ask(name, more ?? {}, (init) => askCloud(name, init));
        if (channel !== channels.call)
          return ask(channel.slice("halvex:".length), { args }, async () => null);
        return ask(name, more ?? {}, async (params) => {
          if (link.phase !== "ready") throw new Error("还没连上云电脑");
          return world.request(name, params);
        });
      };
      const heard = new Map<string, Set<(value: unknown) => void>>();
      const hear = (key: PushKey, value: unknown) => {
        if (key === "event" && link.phase !== "ready") return;
        for (const listener of [...(heard.get(channels[key]) ?? [])]) listener(value);
      };
      pushes.add(hear);
      const host: Host = createHost("test", channels, listeners, {
        invoke,
        subscribe(channel, listener) {
          const all = heard.get(channel) ?? new Set();
          heard.set(channel, all.add(listener));
          return () => all.delete(listener);
        },
      });

      const view: PageWindow = {
        focused: () => seat.focused,
        visible: () => seat.visible,
        onFocus: (listener) => gotFocus.push(listener),
        onVisibility() {},
        onLeave() {},
        onStored: (listener) => gotStored.push(listener),
        mayNotify: () => "granted",
        askToNotify() {},
        notify(title, body, open) {
          notices.push({ title, body });
          openNotice = open;
        },
      };
      const held = holders.get(storage) ?? new Map();
      holders.set(storage, held);
      let end = () => {};
      const ended = new Promise<void>((done) => {
        end = done;
      });
      const locks: Locks = {
        request(name, run) {
          const turn = Promise.resolve(held.get(name)).then(() => gone || Promise.race([run(), ended]));
          const next = turn.catch(() => {});
          held.set(name, next);
          // Whoever is gone hears nothing of it.
          return turn.then((value) => (gone ? new Promise(() => {}) : value));
        },
      };
      const saved = async () => !full;
      const table: CoreOptions["files"] = {
        read: async (ids) => new Map(ids.map((id) => [id, files.get(id)])),
        async write(changes) {
          for (const [id, content] of changes) files.set(id, content);
        },
      };
      const surroundings = { clock: alive, storage: shared, random, view, locks, saved, files: table };
      const store = make({ host, quiet, uuid: () => crypto.randomUUID(), ...surroundings });
      await settled();
      return {
        store,
        host,
        storage,
        seat,
        /** What the window asked for, in order. */
        calls,
        asked: (name: string) => calls.filter((call) => call.name === name).map(({ params }) => params),
        notices,
        /** The person clicks the last notice. */
        openNotice: () => openNotice(),
        answers,
        focus() {
          seat.focused = true;
          for (const listener of gotFocus) listener();
        },
        async setLink(change: Partial<LinkState>) {
          link = { ...link, ...change };
          hear("stateChanged", link);
          await settled();
        },
        /** The window is gone, whatever it was doing. */
        close() {
          gone = true;
          end();
          pushes.delete(hear);
          windows.delete(hearStored);
        },
      };
    },
  };
}
