/** The browser's locks: a page lets go of its own when it ends, however it ends. */
export interface Locks {
  request(name: string, run: () => Promise<unknown>): Promise<unknown>;
}

/** Without other windows nobody else holds any. */
export const pageLocks: Locks = globalThis.navigator?.locks ?? { request: (_, run) => run() };

/** Holds a lock for as long as the page lives. */
export const holdFor = (locks: Locks, name: string): void =>
  void locks.request(name, () => new Promise(() => {}));

/** Does the work while no other window of this device is at the same. */
export async function alone<T>(locks: Locks, name: string, work: () => Promise<T>): Promise<T> {
  let done: { result: T } | undefined;
  await locks.request(name, async () => {
    done = { result: await work() };
  });
  return done!.result;
}

/** What a window wrote just before it let go of a lock may be on its way to the others for so long. */
export const lastWords = 500;
