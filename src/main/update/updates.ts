/*
 * Asks a release server for newer signed builds, downloads and stages them, and swaps a staged one
 * in as the application quits. A timer or a person enters through `checkUpdate`; `begin` queues
 * the check, `tryCheck` turns its failures into state, and `check` decides how far to go. The
 * methods share one state object, which `set` replaces and hands to the listeners. `startUpdates`
 * has to run first, because it fills in the installed build that later comparisons and the final
 * swap depend on. `installUpdate` only marks the wish and quits; `finishOnQuit` does the
 * replacing.
 */
import { accessSync, constants } from "node:fs";
import { release as systemRelease } from "node:os";
import { dirname, join } from "node:path";
import type { Handlers } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { cloudService } from "../../shared/defaults.ts";
import type { UpdateChange, UpdateState } from "../../shared/records.ts";
import type { Fetch } from "../net/fetch.ts";
import type { Variant } from "../variant.ts";
import {
  fetchArchive,
  type Get,
  hasBegun,
  keepOnly,
  noSpace,
  proveArchive,
  proveRoom,
  type Store,
  stagedBefore,
  stagedBundle,
  unpack,
  unproven,
  unreachable,
} from "./archive.ts";
import { bundleOf, identify, isPassing } from "./bundle.ts";
import { readPrefs, writePrefs } from "./prefs.ts";
import { isNewer, type Release, verifyRelease } from "./release.ts";
import { forgetStaged, swap, tidy, watchOver } from "./swap.ts";

const firstCheck = 20_000;
const checkInterval = 4 * 3_600_000;
/** So long after a transfer broke off it goes on by itself. */
const goesOnAfter = 300_000;
/**
 * Smallest growth of the transferred share worth telling, one percent, so that listeners aren't
 * called for every piece that arrives.
 */
const progressStep = 0.01;

const macTools = {
  ditto: "/usr/bin/ditto",
  xattr: "/usr/bin/xattr",
  codesign: "/usr/bin/codesign",
  open: "/usr/bin/open",
};

export interface UpdateSetting {
  /** The application data folder of this person. */
  data: string;
  variant: Pick<Variant, "demoBuild" | "version" | "bundleId" | "updateKey">;
  packaged: boolean;
  clock: Clock;
  /** Ends the application the ordinary way, so that `finishOnQuit` runs. */
  quit(): void;
  fetch: Fetch;
  /** Where releases are published. */
  origin?: string;
  /** The running executable. */
  program?: string;
  platform?: string;
  arch?: string;
  tools?: typeof macTools;
  /** How many bytes the disk with this folder still takes. */
  room?(folder: string): Promise<number>;
}

/** Keeps the application up to date from signed releases. */
export interface Updates {
  readonly handlers: Pick<Handlers, "update" | "checkUpdate" | "setUpdate" | "installUpdate">;
  startUpdates(): void;
  /** An empty record until `startUpdates` has run. */
  updateState(): UpdateState;
  checkUpdate(manual?: boolean): Promise<UpdateState>;
  installUpdate(): void;
  /** Hears the whole state after every change. */
  onUpdate(listener: (state: UpdateState) => void): void;
  /** Puts a ready update in the application's place; the last thing before the process ends. */
  finishOnQuit(): void;
}

/** Changes the state on behalf of one check, or ends that check when it was stopped. */
type Tell = (change: Partial<UpdateState>) => void;

/** One check; a switch of the channel stops it, and from then on it changes nothing. */
interface Check {
  stop: AbortController;
  /**
   * Settles once the check is over; an ordinary failure ends up in the state and doesn't reject
   * it.
   */
  done: Promise<void>;
}

export function createUpdates({
  data,
  variant,
  packaged,
  clock,
  quit,
  fetch,
  origin = process.env.HALVEX_UPDATE_ORIGIN || cloudService,
  program = process.execPath,
  platform = process.platform,
  arch = process.arch,
  tools = macTools,
  room,
}: UpdateSetting): Updates {
  const bundle = bundleOf(program);
  const folder = join(data, "updates");
  const store: Store = { folder, app: variant.bundleId };
  const listeners: ((state: UpdateState) => void)[] = [];
  let state = {} as UpdateState;
  // The check that later callers join; null when none is queued or at work.
  let running: Check | null = null;
  // The end of the queue of checks. It outlives `running`, since a stopped check may still be
  // winding down after another has taken its place.
  let last: Promise<void> = Promise.resolve();
  let asked = false;
  // Cancels the pending retry of a broken transfer; does nothing while none is pending.
  let endWait = () => {};

  const updateState = () => state;
  const places = () => ({ bundle, folder, build: state.build });

  // Builds a new object instead of changing the old one, so a state that a listener kept stays as
  // it was. Listeners run synchronously, before `set` returns.
  function set(change: Partial<UpdateState>): void {
    state = { ...state, ...change };
    for (const listener of listeners) listener(state);
  }

  /** Why the application can't replace itself. */
  function blocked(): string | null {
    if (variant.demoBuild) return "演示版不自动更新";
    if (!packaged) return "开发版不自动更新，打包后的 App 才有";
    if (platform !== "darwin") return "不能在当前平台安装";
    if (!variant.updateKey || !variant.bundleId) return "这个版本没有带上校验更新用的公钥，不能自动更新";
    if (!bundle.endsWith(".app")) return "找不到 App 所在的位置";
    if (isPassing(bundle)) return "先把 Halvex Bot 拖进「应用程序」文件夹再打开，才能自动更新";
    try {
      // Both the bundle and the folder around it must be writable; `accessSync` throws at the
      // first that isn't.
      for (const path of [dirname(bundle), bundle]) accessSync(path, constants.W_OK);
    } catch {
      return `没有权限改写 ${dirname(bundle)}，没法自动更新`;
    }
    return null;
  }

  async function ask(path: string, headers: Record<string, string>, signal: AbortSignal): ReturnType<Fetch> {
    try {
      // The `await` matters: without it a rejected request would leave the `try` before the
      // `catch` could turn it into the one message that `tryCheck` compares against. A stopped
      // request gets that message too, but `tryCheck` looks at the signal first.
      return await fetch(`${origin}/${path}`, { headers, signal });
    } catch {
      throw new Error(unreachable);
    }
  }

  /** The newest release of the channel; null when there is none. */
  async function newest(signal: AbortSignal): Promise<Release | null> {
    const { id, channel } = readPrefs(data);
    const query = new URLSearchParams({ build: state.build, id, arch, os: systemRelease() });
    const path = `releases/mac/${channel}.json?${query}`;
    const response = await ask(path, { "cache-control": "no-cache" }, signal);
    // A channel without a manifest isn't a failure: `check` treats null like a release that isn't
    // newer.
    if (response.status === 404) return null;
    if (!response.ok) throw new Error(`检查更新失败（${response.status}）`);
    const manifest = await response.text().catch(() => {
      throw new Error(unreachable);
    });
    const release = verifyRelease(manifest, { publicKey: variant.updateKey, app: variant.bundleId, arch });
    if (!release) throw new Error(unproven);
    return release;
  }

  async function download(release: Release, tell: Tell, signal: AbortSignal): Promise<void> {
    const progress = (share: number) => {
      // Measured from the last share told, not the last one seen: after 0.10 was told, 0.105 is
      // held back and 0.12 goes out.
      if (share - (state.progress ?? 0) >= progressStep) tell({ progress: share });
    };
    const get: Get = (path, headers) => ask(path, headers, signal);
    // Room is proved before any transfer, and the archive is proved before it is unpacked. Keep
    // this order, or unproven content would reach the staging folder.
    await proveRoom(store, release, room);
    const archive = await fetchArchive(store, release, get, progress, signal);
    tell({ phase: "verifying", progress: 1 });
    await proveArchive(archive, release, signal);
    await unpack(store, archive, release.build, tools, signal);
  }

  async function check(manual: boolean, tell: Tell, signal: AbortSignal): Promise<void> {
    // Remembers an update that is already staged, so that a routine check doesn't take "ready"
    // away while it asks.
    const ready = state.phase === "ready" ? state.next : undefined;
    if (!ready) tell({ phase: "checking", error: undefined });
    const release = await newest(signal);
    const checkedAt = clock.now();
    if (!release || !isNewer(release.build, state.build)) {
      if (!ready) tell({ phase: "latest", next: undefined, checkedAt });
      return;
    }
    // With build 12 staged and 12 still published, only the time of the check changes; a newer
    // build goes on below.
    if (ready && !isNewer(release.build, ready.build)) return tell({ checkedAt });

    const { build, version, notes, zip } = release;
    const found = { next: { version, build, notes, size: zip.size }, checkedAt };
    // A build staged earlier skips the transfer and becomes ready at once, even when automatic
    // updates are off.
    if (!(await stagedBefore(store, build, tools, signal))) {
      // With automatic updates off, a check by timer stops at announcing the release; only a
      // manual one downloads it.
      if (!state.auto && !manual) return tell({ ...found, phase: "available" });
      tell({ ...found, phase: "downloading", progress: 0, error: undefined });
      await download(release, tell, signal);
      await keepOnly(store, build);
    }
    tell({ ...found, phase: "ready", progress: undefined, error: undefined });
  }

  async function tryCheck(manual: boolean, signal: AbortSignal): Promise<void> {
    const reason = blocked();
    if (reason) return set({ phase: "unsupported", error: reason });
    const tell: Tell = (change) => {
      // Throwing here is what ends a stopped check: its next attempt to change the state unwinds
      // it before `set` runs, so it can't overwrite what the channel switch has put there.
      signal.throwIfAborted();
      set(change);
    };
    // This check takes the place of a waiting retry, which would otherwise start one more later.
    endWait();
    try {
      await check(manual, tell, signal);
    } catch (error) {
      // An update that is ready stays so, whatever became of the question for a newer one.
      if (signal.aborted || state.phase === "ready") return;
      const why = describe(error as NodeJS.ErrnoException);
      // Only a lost connection with part of an archive already stored is tried again by itself,
      // five minutes later and with the same `manual`. Other failures wait for the next check.
      set({ phase: "failed", progress: undefined, error: why });
      if (why === unreachable && hasBegun(store))
        endWait = clock.after(goesOnAfter, () => void checkUpdate(manual));
    }
  }

  function begin(manual: boolean): Check {
    const stop = new AbortController();
    // One that was stopped may still be letting go of its files.
    const done = last.then(() => (stop.signal.aborted ? undefined : tryCheck(manual, stop.signal)));
    const begun = { stop, done };
    last = done.finally(() => {
      // After a channel switch `running` may already hold the successor, which the end of this
      // older check must not clear.
      if (running === begun) running = null;
    });
    return begun;
  }

  async function checkUpdate(manual = true): Promise<UpdateState> {
    // Callers during a check share it, so a manual request that joins a timed check keeps that
    // check's `manual` of false.
    running ??= begin(manual);
    await running.done;
    return state;
  }

  async function setUpdate(change: UpdateChange = {}): Promise<UpdateState> {
    const before = readPrefs(data);
    // The value is turned into text first, so a missing or odd channel simply fails the lookup and
    // the previous one stays.
    const channel = ["stable", "beta"].includes(`${change.channel}`) ? change.channel : undefined;
    const prefs = {
      ...before,
      channel: channel ?? before.channel,
      auto: typeof change.auto === "boolean" ? change.auto : before.auto,
    };
    writePrefs(data, prefs);
    set({ channel: prefs.channel, auto: prefs.auto });
    if (prefs.channel === before.channel) return state;

    // The order counts: stop the old check, read what it had reached, then clear the state.
    // Reading after the reset would lose the version named in the message below.
    running?.stop.abort();
    const { phase, next } = state;
    const stopped = ["downloading", "ready", "available"].includes(phase) ? next?.version : undefined;
    if (phase === "ready" && next) forgetStaged(folder, next.build);
    set({ phase: "idle", next: undefined, progress: undefined, error: undefined });
    const begun = begin(true);
    running = begun;
    await begun.done;
    // Another switch may have stopped this check meanwhile; then the later call reports. A ready
    // update on the new channel needs no message either.
    if (stopped && !begun.stop.signal.aborted && state.phase !== "ready")
      set({ error: `你的更新通道变了，所以它停止了安装 ${stopped}` });
    return state;
  }

  function installUpdate(): void {
    if (state.phase !== "ready") throw new Error("还没有可以安装的更新");
    asked = true;
    quit();
  }

  function startUpdates(): void {
    const { channel, auto } = readPrefs(data);
    const { build } = identify(bundle);
    set({ phase: "idle", version: variant.version, build, channel, auto });
    const reason = blocked();
    if (reason) {
      set({ phase: "unsupported", error: reason });
      return;
    }
    tidy(places());
    clock.after(firstCheck, () => void checkUpdate(false));
    const again = () => {
      // Arms the next round before checking, so the four-hour rhythm depends neither on how long a
      // check takes nor on how it ends.
      clock.after(checkInterval, again);
      void checkUpdate(false);
    };
    clock.after(checkInterval, again);
  }

  function finishOnQuit(): void {
    const { phase, auto, next, build } = state;
    // Quitting installs only what was asked for, or a ready update while automatic updates are on.
    if (!asked && !(auto && phase === "ready")) return;
    // Comes before the swap, and passes the tool for opening only when the person asked to
    // install, not on an ordinary quit.
    watchOver(places(), asked ? tools.open : undefined);
    asked = false;
    const staged = phase === "ready" && next && stagedBundle(store, next.build);
    if (!staged || identify(bundle).build !== build) return; // somebody has put another build there
    try {
      // A failed swap is logged and not thrown, so it doesn't interrupt quitting.
      swap(places(), staged, tools.ditto);
    } catch (error) {
      console.error("[update] swap failed", (error as Error).message);
    }
  }

  return {
    handlers: { update: updateState, checkUpdate: () => checkUpdate(), setUpdate, installUpdate },
    startUpdates,
    updateState,
    checkUpdate,
    installUpdate,
    onUpdate: (listener) => void listeners.push(listener),
    finishOnQuit,
  };
}

const describe = ({ code, message }: NodeJS.ErrnoException) => (code === "ENOSPC" ? noSpace : message);
