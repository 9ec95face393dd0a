import { type Clock, wait } from "../../src/shared/clock.ts";
import type { SecureStore } from "./record.ts";

const answer = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((done, fail) => {
    request.onsuccess = () => done(request.result);
    request.onerror = () => fail(request.error);
  });

/** So long a database may take to open. */
const patience = 5000;

/** Secrets of a page without the phone application: sealed with a key that no script can read. */
export function sealedStore(clock: Clock): SecureStore {
  const tabs = new BroadcastChannel("halvex.phone");
  let opened: Promise<IDBDatabase> | undefined;
  /** The system ends the connection of a page that rests; the next one has everything again. */
  const lost = () => {
    opened = undefined;
  };
  async function connect(): Promise<IDBDatabase> {
    const request = indexedDB.open("halvex.phone", 1);
    request.onupgradeneeded = () => request.result.createObjectStore("sealed");
    const late = wait(clock, patience).then(() => Promise.reject(new Error("no answer")));
    const connection = await Promise.race([answer(request), late]);
    connection.onclose = lost;
    return connection;
  }
  async function table(mode: IDBTransactionMode): Promise<IDBObjectStore> {
    opened ??= connect();
    try {
      return (await opened).transaction("sealed", mode, { durability: "strict" }).objectStore("sealed");
    } catch (error) {
      lost();
      throw error;
    }
  }

  async function seal(): Promise<CryptoKey> {
    const known = await answer<CryptoKey | undefined>((await table("readonly")).get("key"));
    if (known) return known;
    const made = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
      "encrypt",
      "decrypt",
    ]);
    const keys = await table("readwrite");
    // Another tab may have been first, and has sealed with its own.
    const first = await answer<CryptoKey | undefined>(keys.get("key"));
    if (!first) await answer(keys.put(made, "key"));
    return first ?? made;
  }

  return {
    async get(name) {
      const sealed = (await answer((await table("readonly")).get(name))) as
        | { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer }
        | undefined;
      if (!sealed) return null;
      const { iv, data } = sealed;
      return new TextDecoder().decode(
        await crypto.subtle.decrypt({ name: "AES-GCM", iv }, await seal(), data),
      );
    },
    async set(name, text) {
      const iv = crypto.getRandomValues(new Uint8Array(12));
      const data = await crypto.subtle.encrypt(
        { name: "AES-GCM", iv },
        await seal(),
        new TextEncoder().encode(text),
      );
      await answer((await table("readwrite")).put({ iv, data }, name));
      tabs.postMessage(name);
    },
    onChange: (listener) => tabs.addEventListener("message", listener),
  };
}
