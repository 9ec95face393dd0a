import type { Bot } from "../model/bots.ts";
import type { Mention } from "../model/lines.ts";

/** The names that Bots had before, by which a draft may still call them; none that another Bot has taken. */
export function formerNames(core: {
  snapshot(): { bots: readonly Bot[] };
  subscribe(listener: () => void): unknown;
}): () => Mention[] {
  let { bots: before } = core.snapshot();
  /** Name to Bot id. */
  const former = new Map<string, string>();
  core.subscribe(() => {
    const { bots } = core.snapshot();
    if (bots === before) return;
    // The gateway was left: its Bots are not those of the next.
    if (bots.length === 0) former.clear();
    const names = new Map(before.map(({ id, name }) => [id, name]));
    before = bots;
    for (const { id, name } of bots) {
      const last = names.get(id);
      if (last !== undefined && last !== name) former.set(last, id);
    }
  });
  return () => {
    const taken = new Set(before.map(({ name }) => name));
    return [...former].flatMap(([name, id]) => (taken.has(name) ? [] : { id, name }));
  };
}
