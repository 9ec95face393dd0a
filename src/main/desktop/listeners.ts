/** Listeners by event, told in the order of their registration. */
export class Listeners<Events extends { [K in keyof Events]: unknown[] }> {
  #all: { [K in keyof Events]?: ((...args: Events[K]) => void)[] } = {};

  on<K extends keyof Events>(event: K, run: (...args: Events[K]) => void): void {
    this.#all[event] = [...(this.#all[event] ?? []), run];
  }

  tell<K extends keyof Events>(event: K, ...args: Events[K]): void {
    for (const run of this.#all[event] ?? []) run(...args);
  }
}
