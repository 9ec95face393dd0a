/** A value in the browser's database, which all windows share. */
export interface StoredValue {
  read(): Promise<unknown>;
  /** Replaces the value in one step, whatever other windows do meanwhile. */
  change(next: (kept: unknown) => unknown): Promise<void>;
}

const answer = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((done, fail) => {
    request.onsuccess = () => done(request.result);
    request.onerror = () => fail(request.error);
  });

export function storedValue(database: string, store: string, key: string): StoredValue {
  let opened: Promise<IDBDatabase> | undefined;
  /** A full disk ends the connection, and may have room again later. */
  const lost = () => {
    opened = undefined;
  };
  const connect = async () => {
    const request = indexedDB.open(database, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(store);
    const connection = await answer(request);
    connection.onclose = lost;
    return connection;
  };
  const open = async (mode: IDBTransactionMode) => {
    if (!opened) {
      opened = connect();
      opened.catch(lost);
    }
    return (await opened).transaction(store, mode).objectStore(store);
  };
  return {
    read: async () => answer((await open("readonly")).get(key)),
    async change(next) {
      const values = await open("readwrite");
      const { transaction } = values;
      const written = new Promise<void>((done, fail) => {
        transaction.oncomplete = () => done();
        transaction.onabort = () => fail(transaction.error);
      });
      values.get(key).onsuccess = ({ target }) =>
        values.put(next((target as IDBRequest<unknown>).result), key);
      await written;
    },
  };
}
