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
  /** Hears which keys another window has changed, once what they hold now is there to be read. */
  onChange(listener: (keys: readonly string[]) => void): void;
}

/** Each table and its database, which has all of its tables from the beginning. */
const homes = { kept: "halvex", sent: "halvex", waiting: "halvex.waiting" } as const;
type Name = keyof typeof homes;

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
    ends.set(closed, transaction.db);
    transaction.oncomplete = end(done);
    transaction.onabort = end(() => fail(transaction.error));
  });

const connections = new Map<string, Promise<IDBDatabase>>();
/** Of transactions that end with their connection not all are told. */
const ends = new Map<() => void, IDBDatabase>();

function open(database: string): Promise<IDBDatabase> {
  const known = connections.get(database);
  if (known) return known;
  /** A full disk ends the connection, and may have room again later. */
  const lost = () => connections.delete(database);
  const connect = async () => {
    const request = indexedDB.open(database, 1);
    request.onupgradeneeded = () => {
      for (const [table, home] of Object.entries(homes))
        if (home === database) request.result.createObjectStore(table);
    };
    const connection = await answer(request);
    connection.onclose = () => {
      lost();
      for (const [end, of] of ends) if (of === connection) end();
    };
    return connection;
  };
  const connection = connect();
  connections.set(database, connection);
  connection.catch(lost);
  return connection;
}

export function browserTable<T>(table: Name): Table<T> {
  const windows = new BroadcastChannel(`halvex.${table}`);
  const values = async (mode: IDBTransactionMode) =>
    (await open(homes[table])).transaction(table, mode, { durability: "strict" }).objectStore(table);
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
      await done;
      windows.postMessage([...changes.keys()]);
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
