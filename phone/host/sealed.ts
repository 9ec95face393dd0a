import type { SecureStore } from "./record.ts";

const answer = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((done, fail) => {
    request.onsuccess = () => done(request.result);
    request.onerror = () => fail(request.error);
  });

/** Secrets of a page without the phone application: sealed with a key that no script can read. */
export function sealedStore(): SecureStore {
  const opening = (async () => {
    const request = indexedDB.open("halvex.phone", 1);
    request.onupgradeneeded = () => request.result.createObjectStore("sealed");
    return answer(request);
  })();
  const table = async (mode: IDBTransactionMode) =>
    (await opening).transaction("sealed", mode, { durability: "strict" }).objectStore("sealed");

  async function seal(): Promise<CryptoKey> {
    const known = (await answer((await table("readonly")).get("key"))) as CryptoKey | undefined;
    if (known) return known;
    const made = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
      "encrypt",
      "decrypt",
    ]);
    await answer((await table("readwrite")).put(made, "key"));
    return made;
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
    },
  };
}
