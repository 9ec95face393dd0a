import type { Host } from "../../shared/channels.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { merged } from "../../shared/merged.ts";
import type { GatewayConfig } from "../../shared/methods/settings.ts";
import { type Fields, isRecord, type Raw, record, string } from "../../shared/read.ts";
import { wentUnheard } from "../../shared/unheard.ts";
import { equal } from "./model/same.ts";

// The gateway's configuration: read it, say what of it changes, and that is written, however often somebody else
// writes meanwhile.

interface Tools {
  host: Pick<Host, "call">;
  clock: Clock;
}

export type Config = Fields<GatewayConfig>;

type Patch<T> = T extends readonly unknown[]
  ? T
  : T extends object
    ? { readonly [K in keyof T]?: Patch<NonNullable<T[K]>> | null }
    : T;

/** Only what changes: records merge, null takes a member away, a list takes the place of the one before. */
export type ConfigChange = Patch<GatewayConfig>;

const tries = 4;
const restartShowsMs = 3500;
const restartRounds = 30;
const restartRoundMs = 3000;

export async function readConfig({ call }: Pick<Host, "call">): Promise<{ hash: string; config: Config }> {
  const { hash, sourceConfig, config } = record(await call("config.get"));
  return { hash: string(hash), config: isRecord(sourceConfig) ? record(sourceConfig) : record(config) };
}

type Changing = [
  tools: Tools,
  note: string,
  change: ConfigChange | ((config: Config) => ConfigChange),
  replacePaths?: readonly string[],
];

/** What the page wrote last to each gateway, or still does. */
const latest = new WeakMap<object, Promise<void>>();

/**
 * Changes the configuration; fails with the gateway's words. The note says in its history what was changed. A
 * change that depends on what stands there is a function, and is asked again when that has changed. One follows the
 * other: a change that waits for the gateway's return must not undo a later one.
 */
export function changeConfig(...changing: Changing): Promise<void> {
  const [{ host }] = changing;
  const go = () => write(...changing);
  const written = (latest.get(host) ?? Promise.resolve()).then(go, go);
  latest.set(host, written);
  return written;
}

async function write(...[tools, note, change, replacePaths]: Changing): Promise<void> {
  const { host } = tools;
  let { hash, config } = await readConfig(host);
  for (let left = tries; ; left--) {
    const patch = typeof change === "function" ? change(config) : change;
    try {
      await host.call("config.patch", {
        raw: JSON.stringify(patch),
        note: `Halvex：${note}`,
        ...(hash && { baseHash: hash }),
        ...(replacePaths && { replacePaths }),
      });
      return;
    } catch (error) {
      let now = await readConfig(host).catch(() => undefined);
      // What the gateway never heard of is asked for again; only an answer is a refusal.
      const refused = now?.hash === hash && !wentUnheard(error);
      if (refused || left === 1) throw error;
      // Writing may restart the gateway before it answers.
      if (!now && (await gatewayReturns(tools))) now = await readConfig(host).catch(() => undefined);
      if (!now) throw error;
      if (equal(merged(now.config, patch as Raw, replacePaths), now.config)) return;
      ({ hash, config } = now);
    }
  }
}

/** Waits for a gateway that restarts, up to a minute and a half; false when it stays away. */
export async function gatewayReturns({ host, clock }: Tools): Promise<boolean> {
  await wait(clock, restartShowsMs);
  for (let round = 0; round < restartRounds; round++) {
    const answers = await host.call("channels.status", { probe: false }).then(
      () => true,
      () => false,
    );
    if (answers) return true;
    await wait(clock, restartRoundMs);
  }
  return false;
}
