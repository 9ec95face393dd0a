/** A table of the browser's database, which all windows share. What was written there outlives a power failure. */
export interface Table<T> {
  all(): Promise<Map<string, T>>;
  /** What these keys hold now. */
  read(keys: readonly string[]): Promise<Map<string, T | undefined>>;
  /** All in one step; fails when the disk is full. What becomes undefined is deleted. */
  write(changes: ReadonlyMap<string, T | undefined>): Promise<void>;
  /**
   * Writes these unless the table has that mark or a higher one, and tells whether it did. The mark becomes an entry,
   * too.
   */
  writeOnce(mark: [key: string, value: T], entries: ReadonlyMap<string, T | undefined>): Promise<boolean>;
  /** Hears which keys another window has changed. */
  onChange(listener: (keys: readonly string[]) => void): void;
}

const name = "halvex";
const tables = ["kept", "sent"] as const;

const answer = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((done, fail) => {
    request.onsuccess = () => done(request.result);
    request.onerror = () => fail(request.error);
  });

const written = (transaction: IDBTransaction): Promise<void> =>
  new Promise((done, fail) => {
    const end = (then: () => void) => () => {
      ends.delete(closed);
      then();
    };
    const closed = end(() => fail(new Error("the database was closed")));
    ends.add(closed);
    transaction.oncomplete = end(done);
    transaction.onabort = end(() => fail(transaction.error));
  });

let opened: Promise<IDBDatabase> | undefined;
/** Of transactions that end with their connection not all are told. */
const ends = new Set<() => void>();

function open(): Promise<IDBDatabase> {
  /** A full disk ends the connection, and may have room again later. */
  const lost = () => {
    opened = undefined;
  };
  const connect = async () => {
    const request = indexedDB.open(name, 1);
    request.onupgradeneeded = () => {
      for (const table of tables) request.result.createObjectStore(table);
    };
    const connection = await answer(request);
    connection.onclose = () => {
      lost();
      for (const end of ends) end();
    };
    return connection;
  };
  if (!opened) {
    opened = connect();
    opened.catch(lost);
  }
  return opened;
}

export function browserTable<T>(table: (typeof tables)[number]): Table<T> {
  const windows = new BroadcastChannel(`${name}.${table}`);
  const values = async (mode: IDBTransactionMode) =>
    (await open()).transaction(table, mode, { durability: "strict" }).objectStore(table);
  const put = (store: IDBObjectStore, entries: Iterable<readonly [string, T | undefined]>) => {
    for (const [key, value] of entries) {
      if (value === undefined) store.delete(key);
      else store.put(value, key);
    }
  };

  return {
    async all() {
      const store = await values("readonly");
      const [keys, all] = await Promise.all([answer(store.getAllKeys()), answer(store.getAll())]);
      return new Map(keys.map((key, place) => [String(key), all[place]]));
    },

    async read(keys) {
      const store = await values("readonly");
      const held = await Promise.all(keys.map((key) => answer<T | undefined>(store.get(key))));
      return new Map(keys.map((key, place) => [key, held[place]]));
    },

    async write(changes) {
      const store = await values("readwrite");
      const done = written(store.transaction);
      put(store, changes);
      // Now, for the page may be gone before the answers are there.
      store.transaction.commit();
      windows.postMessage([...changes.keys()]);
      await done;
    },

    async writeOnce(mark, entries) {
      const store = await values("readwrite");
      const done = written(store.transaction);
      const known = store.get(mark[0]);
      let news = false;
      known.onsuccess = () => {
        news = known.result === undefined || known.result < mark[1];
        if (news) put(store, [...entries, mark]);
      };
      await done;
      if (news) windows.postMessage([...entries.keys(), mark[0]]);
      return news;
    },

    onChange: (listener) => windows.addEventListener("message", ({ data }) => listener(data)),
  };
}

/** Hands over what earlier versions kept in a database of its own, which ends once that is safe. */
export async function takeFormer(
  { database, table, key }: Record<"database" | "table" | "key", string>,
  keep: (value: unknown) => Promise<void>,
): Promise<void> {
  const known = await indexedDB.databases();
  if (!known.some((one) => one.name === database)) return;
  const connection = await answer(indexedDB.open(database));
  const tables = connection.objectStoreNames.contains(table);
  if (tables) await keep(await answer(connection.transaction(table).objectStore(table).get(key)));
  connection.close();
  indexedDB.deleteDatabase(database);
}
