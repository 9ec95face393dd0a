import type { Table } from "./database.ts";

/** A table as the windows of one device share it; each opens it for itself. */
export function sharedTable<T>(first: Iterable<[string, T]> = []) {
  const values = new Map(first);
  const windows = new Set<(keys: readonly string[]) => void>();
  /** What begins while the disk is busy never gets there. */
  const disk = { full: false, busy: false };
  const put = (changes: Iterable<readonly [string, T | undefined]>) => {
    for (const [key, value] of changes) {
      if (value === undefined) values.delete(key);
      else values.set(key, value);
    }
  };
  const check = async () => {
    if (disk.full) throw new Error("the disk is full");
    if (disk.busy) await new Promise(() => {});
  };
  return {
    values,
    disk,
    open(): Table<T> {
      let own = (_: readonly string[]) => {};
      return {
        all: async () => new Map(values),
        read: async (keys) => new Map(keys.map((key) => [key, values.get(key)])),
        async write(changes) {
          await check();
          put(changes);
          for (const hear of windows) if (hear !== own) hear([...changes.keys()]);
        },
        async writeOnce(mark, entries) {
          await check();
          const known = values.get(mark[0]);
          if (known != null && known >= mark[1]) return false;
          put([...entries, mark]);
          for (const hear of windows) if (hear !== own) hear([...entries.keys(), mark[0]]);
          return true;
        },
        onChange(listener) {
          own = listener;
          windows.add(listener);
        },
      };
    },
  };
}
