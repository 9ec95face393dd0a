import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from "react";
import { isRecord } from "../../../shared/read.ts";
import { gatewayBack, ofGateway } from "./gateway.ts";
import { createSignal, readJson, type Signal, type Surroundings, thisPage, write } from "./surroundings.ts";

const prefix = "halvex.cache.";
/** In characters; longer data lasts as long as the page. */
const longest = 200_000;

/** What screens load through the host, by key: shown at once, loaded once for all, kept for the next start. */
export function createCache({ storage, clock }: Surroundings) {
  const entries = new Map<string, { data: unknown }>();
  /** The number of the load that an entry comes from; a clock may be set back. */
  const ages = new Map<string, number>();
  let loads = 0;
  let emptied = 0;
  const flights = new Map<string, Promise<unknown>>();
  /** Keys whose load begins in a moment. */
  const boarding = new Set<string>();
  const signals = new Map<string, Signal>();

  function cached<T>(key: string): T | undefined {
    const known = entries.get(key);
    if (known) return known.data as T;
    const kept = readJson(storage, prefix + key);
    if (!isRecord(kept)) return undefined;
    entries.set(key, { data: kept.data });
    return kept.data as T;
  }

  /** Keeps data for a key, unless a load that began after the one of that number has brought newer. */
  function remember(key: string, data: unknown, persist = true, asOf = ++loads): void {
    if ((ages.get(key) ?? 0) > asOf) return;
    ages.set(key, asOf);
    entries.set(key, { data });
    const text = persist ? JSON.stringify({ at: clock.now(), data }) : "";
    if (text && text.length <= longest && !write(storage, prefix + key, text))
      storage.removeItem(prefix + key);
    signals.get(key)?.tell();
  }

  function fetchOnce<T>(key: string, load: () => Promise<T>, persist = true): Promise<T> {
    const flying = flights.get(key);
    if (flying) return flying as Promise<T>;
    const started = ++loads;
    const fly = async (): Promise<T> => {
      boarding.delete(key);
      try {
        const data = await load();
        // The cache was emptied meanwhile: this belongs to another gateway.
        if (flights.get(key) !== flight) return data;
        remember(key, data, persist, started);
        return cached<T>(key) ?? data;
      } finally {
        if (flights.get(key) === flight) flights.delete(key);
      }
    };
    boarding.add(key);
    const flight = Promise.resolve().then(fly);
    flights.set(key, flight);
    return flight;
  }

  /** Loads although a load of the key may be running already: what that one brings is too old. */
  async function fetchAnew<T>(key: string, load: () => Promise<T>, persist = true): Promise<T> {
    if (boarding.has(key)) return fetchOnce(key, load, persist);
    const started = ++loads;
    const before = emptied;
    const data = await load();
    if (emptied !== before) return data;
    remember(key, data, persist, started);
    return cached<T>(key) ?? data;
  }

  function forget(): void {
    emptied++;
    const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index));
    for (const key of keys) if (key?.startsWith(prefix)) storage.removeItem(key);
    entries.clear();
    ages.clear();
    flights.clear();
    boarding.clear();
    for (const signal of signals.values()) signal.tell();
  }

  function subscribe(key: string, listener: () => void): () => void {
    const signal = signals.get(key) ?? createSignal();
    signals.set(key, signal);
    return signal.subscribe(listener);
  }

  return { cached, remember, fetchOnce, fetchAnew, forget, subscribe };
}

const page = createCache(thisPage);
ofGateway(page.forget);

export const { cached, remember, fetchOnce, fetchAnew } = page;

/** What a list says that could not be read again: an older one stands there. */
export const staleText = (error: string): string => error && `没读到最新的：${error}`;

interface RemoteOptions {
  /** Kept for the next start too. */
  persist?: boolean;
  /** Loads again each time so many milliseconds have passed. */
  every?: number;
  /** Loads again when the person comes back to the window: they may have changed it elsewhere, and nobody tells. */
  onReturn?: boolean;
  /** Under a new key the data before stays until there is some. */
  keep?: boolean;
  /** What else may have changed the data: another value than before loads them again. */
  anew?: unknown;
  /** Whether what is known will do as the screen opens; else it is loaded each time. */
  enough?(data: unknown): boolean;
}

export interface Remote<T> {
  data: T | undefined;
  /** Why the last load failed; empty when it did not. */
  error: string;
  loading: boolean;
  /** Brings what has just been changed, too. */
  reload(): Promise<T | undefined>;
  update(next: T | ((data: T | undefined) => T)): void;
}

interface Status<T> {
  key?: string;
  error: string;
  loading: boolean;
  /** The data of the key before. */
  held?: T;
}

const fresh = <T>(key?: string, held?: T): Status<T> => ({
  key,
  error: "",
  loading: key !== undefined,
  held,
});

/**
 * Data that several screens share by its key; without a key there is none. It is loaded again each time the link is back.
 * `load` fails where it could not read: what was known last then stays.
 */
export function useRemote<T>(
  key: string | undefined,
  load: () => Promise<T>,
  { persist = true, every, onReturn = false, keep = false, anew, enough }: RemoteOptions = {},
): Remote<T> {
  const [status, setStatus] = useState<Status<T>>(() => fresh(key));
  if (status.key !== key) {
    const before = status.key === undefined ? undefined : cached<T>(status.key);
    setStatus(fresh(key, keep ? (before ?? status.held) : undefined));
  }

  const subscribe = useCallback(
    (listener: () => void) => (key === undefined ? () => {} : page.subscribe(key, listener)),
    [key],
  );
  const data = useSyncExternalStore(subscribe, () => (key === undefined ? undefined : cached<T>(key)));

  const newest = useRef({ load, enough });
  useEffect(() => {
    newest.current = { load, enough };
  });

  const fetched = useCallback(
    async (fetch: typeof fetchOnce) => {
      if (key === undefined) return undefined;
      const change = (next: Partial<Status<T>>) =>
        setStatus((now) => (now.key === key ? { ...now, ...next } : now));
      change({ loading: true });
      try {
        const value = await fetch(key, () => newest.current.load(), persist);
        change({ loading: false, error: "" });
        return value;
      } catch (error) {
        change({ loading: false, error: (error instanceof Error && error.message) || "没读到" });
        return undefined;
      }
    },
    [key, persist],
  );
  const reload = useCallback(() => fetched(fetchAnew), [fetched]);

  useEffect(() => {
    const look = () => void fetched(fetchOnce);
    if (newest.current.enough?.(key && cached(key))) setStatus((now) => ({ ...now, loading: false }));
    else look();
    if (!every) return undefined;
    const timer = setInterval(look, every);
    return () => clearInterval(timer);
  }, [key, fetched, every]);

  // What is shown may have changed while nobody could tell.
  useEffect(() => gatewayBack.subscribe(() => void fetched(fetchOnce)), [fetched]);

  useEffect(() => {
    if (!onReturn) return undefined;
    const look = () => void reload();
    addEventListener("focus", look);
    return () => removeEventListener("focus", look);
  }, [onReturn, reload]);

  const known = useRef(anew);
  useEffect(() => {
    if (known.current === anew) return;
    known.current = anew;
    void reload();
  }, [anew, reload]);

  const update = useCallback(
    (next: T | ((data: T | undefined) => T)) => {
      if (key === undefined) return;
      const value = typeof next === "function" ? (next as (data: T | undefined) => T)(cached<T>(key)) : next;
      remember(key, value, persist);
    },
    [key, persist],
  );

  return {
    data: data !== undefined || key === undefined ? data : status.held,
    error: status.error,
    loading: status.loading,
    reload,
    update,
  };
}
