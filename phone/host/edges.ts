import { type Clock, wait } from "../../src/shared/clock.ts";
import { cloudMirrors, cloudService } from "../../src/shared/defaults.ts";

interface EdgeTools {
  fetch: typeof fetch;
  clock: Clock;
  storage: Pick<Storage, "getItem" | "setItem">;
  /** The same cloud service under several addresses, the first one leading. */
  addresses?: readonly string[];
}

const key = "halvex.edge";
const freshMs = 300_000;
const patienceMs = 6000;
/** So long a whole answer may take. */
const answerMs = 90_000;

const hostOf = (address: string): string[] => (URL.canParse(address) ? [new URL(address).host] : []);

/** Reaches the cloud service at whichever of its hosts answers. Other addresses stay as they are. */
export function createEdges({
  fetch,
  clock,
  storage,
  addresses = [cloudService, ...cloudMirrors],
}: EdgeTools) {
  const hosts = [...new Set(addresses.flatMap(hostOf))];
  let chosen: { host: string; at: number } | undefined;
  let probing: Promise<string | undefined> | undefined;

  const takesPart = (url: string) => hosts.length > 1 && hosts.includes(hostOf(url)[0] ?? "");

  function order(): string[] {
    const last = storage.getItem(key);
    return last && hosts.includes(last) ? [last, ...hosts.filter((host) => host !== last)] : hosts;
  }

  async function probe(): Promise<string | undefined> {
    for (const host of order()) {
      const answered = await Promise.race([
        fetch(`https://${host}/session/status`).then(
          () => true,
          () => false,
        ),
        wait(clock, patienceMs).then(() => false),
      ]);
      if (!answered) continue;
      try {
        storage.setItem(key, host);
      } catch {
        // Without room the next start asks around in the usual order.
      }
      chosen = { host, at: clock.now() };
      return host;
    }
    return undefined;
  }

  async function pick(): Promise<string | undefined> {
    if (chosen && clock.now() - chosen.at < freshMs) return chosen.host;
    probing ??= probe().finally(() => {
      probing = undefined;
    });
    return probing;
  }

  const at = (url: string, host: string | undefined): string => {
    if (!host) return url;
    const there = new URL(url);
    // A host without a port would keep the old one's.
    there.port = "";
    there.host = host;
    return url.endsWith("/") ? there.href : there.href.replace(/\/$/, "");
  };

  const to = async (url: string): Promise<string> => (takesPart(url) ? at(url, await pick()) : url);

  async function reach(url: string, init: RequestInit): Promise<Response> {
    const first = await to(url);
    try {
      return await fetch(first, init);
    } catch (error) {
      if (takesPart(url)) chosen = undefined;
      const second = init.method && init.method !== "GET" ? first : await to(url);
      if (second === first) throw error;
      return fetch(second, init);
    }
  }

  return {
    /** The origin of the leading address, for that of any of them. */
    leading: (origin: string): string => (takesPart(origin) ? new URL(addresses[0]!).origin : origin),
    /** The address at the host that answers. */
    to,
    /** The same without asking around. */
    toNow: (url: string): string => (takesPart(url) ? at(url, chosen?.host ?? order()[0]) : url),
    /** The chosen host did not answer: another one is looked for. */
    drop(): void {
      chosen = undefined;
    },
    /**
     * An HTTP error is an answer. Without one a question is asked once more at another host, an order never. What it
     * carries is for these hosts alone: no redirect is followed.
     */
    async fetch(url: string, init: RequestInit = {}): Promise<Response> {
      const late = new AbortController();
      clock.after(answerMs, () => late.abort());
      try {
        return await reach(url, { ...init, redirect: "error", signal: late.signal });
      } catch {
        throw new Error("连不上云端");
      }
    },
  };
}

export type Edges = ReturnType<typeof createEdges>;
