import type { Table } from "./database.ts";

/** A table as the windows of one device share it; each opens it for itself. */
export function sharedTable<T>(first: Iterable<[string, T]> = []) {
  const values = new Map(first);
  const windows = new Set<(keys: readonly string[]) => void>();
  const disk = { full: false };
  const put = (changes: Iterable<readonly [string, T | undefined]>) => {
    for (const [key, value] of changes) {
      if (value === undefined) values.delete(key);
      else values.set(key, value);
    }
  };
  const check = () => {
    if (disk.full) throw new Error("the disk is full");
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
          check();
          put(changes);
          for (const hear of windows) if (hear !== own) hear([...changes.keys()]);
        },
        async writeOnce(mark, entries) {
          check();
          if (values.has(mark[0])) return false;
          put([...entries, mark]);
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
