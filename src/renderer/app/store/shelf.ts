/** A value in the browser's database, which all windows share. */
export interface Shelf {
  read(): Promise<unknown>;
  /** Replaces the value in one step, whatever other windows do meanwhile. */
  change(next: (kept: unknown) => unknown): Promise<void>;
}

const answer = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((done, fail) => {
    request.onsuccess = () => done(request.result);
    request.onerror = () => fail(request.error);
  });

export function browserShelf(database: string, store: string, key: string): Shelf {
  let opened: Promise<IDBDatabase> | undefined;
  const open = async (mode: IDBTransactionMode) => {
    opened ??= (async () => {
      const request = indexedDB.open(database, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(store);
      return answer(request);
    })();
    return (await opened).transaction(store, mode).objectStore(store);
  };
  return {
    read: async () => answer((await open("readonly")).get(key)),
    async change(next) {
      const values = await open("readwrite");
      await answer(values.put(next(await answer(values.get(key))), key));
    },
  };
}
