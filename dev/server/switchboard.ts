import { setTimeout as wait } from "node:timers/promises";
import type { GatewayEvent } from "../../src/shared/records.ts";
import type { Access } from "./key-ring.ts";

/** What the next calls of a gateway method, or requests of a cloud path, meet. */
interface Trouble {
  /** The method's name, or the path without its query. */
  at: string;
  /** Answers so many milliseconds later, or at the calm. */
  delay?: number;
  /** Fails with this text, without doing the work. */
  refuse?: string;
  /** The HTTP status of a refused path; 500 unless told otherwise. */
  status?: number;
  /** Answers this, without doing the work. */
  answer?: unknown;
  /** Does the work, then cuts the link instead of answering. */
  lose?: boolean;
  /** How many calls meet it; all of them unless told otherwise. */
  times?: number;
}

/** What a test can do to the server, in process or over HTTP. */
export interface Switches {
  /** Cuts every link at once, or after so many more frames, counted both ways. */
  cut(how?: { after?: number }): void;
  trouble(trouble: Trouble): void;
  /** Ends every trouble and the silence. */
  calm(): void;
  /** Accepts whatever comes and says nothing. */
  silence(): void;
  /** Stops serving and starts again on the same port, with the same keys and the same chats. */
  restart(how?: { downFor?: number }): void;
  /** Makes device tokens or the cloud sessions' tickets worthless. */
  expire(what: { tokens?: boolean; sessions?: boolean }): void;
  /** The cloud computer goes to rest. */
  sleep(): void;
  /** Refuses connections at the first or the second address. */
  unreachable(what: { endpoint: 0 | 1; on?: boolean }): void;
  /** A new setup code. A plain one lets in at once, a combined one brings a grant, a slow one waits for `approve`. */
  code(what?: { kind?: "plain" | "combined" | "slow"; access?: Access; lastsFor?: number }): string;
  /** Lets in whoever waits. */
  approve(): void;
  /** Removes every device. */
  forget(): void;
  emit(event: GatewayEvent): void;
}

export type Switch = keyof Switches;

export interface Troubles {
  add(trouble: Trouble): void;
  clear(): void;
  /** What this call meets, counted as met, once its delay is over. */
  meet(at: string): Promise<Trouble | undefined>;
}

export function createTroubles(): Troubles {
  let open: (Trouble & { left: number })[] = [];
  let calm = new AbortController();
  return {
    add(trouble) {
      open.push({ ...trouble, left: trouble.times ?? Number.POSITIVE_INFINITY });
    },
    clear() {
      open = [];
      calm.abort();
      calm = new AbortController();
    },
    async meet(at) {
      const met = open.find((trouble) => trouble.at === at);
      if (met) {
        met.left -= 1;
        open = open.filter((trouble) => trouble.left > 0);
        if (met.delay) await wait(met.delay, undefined, calm).catch(() => {});
      }
      return met;
    },
  };
}

type Remote = { [K in Switch]: (...args: Parameters<Switches[K]>) => Promise<ReturnType<Switches[K]>> };

/** The switches of a server in another process, by the address that it printed. */
export const switchesAt = (address: string): Remote =>
  new Proxy({} as Remote, {
    get: (_, name) => async (argument?: unknown) => {
      const answer = await fetch(`${address}/${String(name)}`, {
        method: "POST",
        body: JSON.stringify(argument ?? {}),
      });
      if (!answer.ok) throw new Error(`${String(name)}: ${answer.status}`);
      return ((await answer.json()) as { value?: unknown }).value;
    },
  });
