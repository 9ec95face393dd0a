import { useMemo, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { askable } from "./bots.ts";

const pickedKey = "halvex.quick.bot";

interface Picked {
  /** Whom the panel can ask. */
  bots: readonly Bot[];
  /** Whom it asks; nobody while there is no Bot. */
  bot?: Bot;
  defaultId?: string;
  /** For now only. */
  pick(id: string): void;
  /** Also for the next time. */
  keep(id: string): void;
}

/**
 * Whom the panel asks: the Bot that was chosen last, as long as there is one. As long as something is `written` it stays
 * for whom that was begun, whoever comes first by then.
 */
export function usePicked(written: boolean): Picked {
  const [{ all, defaultId, pins }, { storage }] = useStore(({ bots, defaultId, prefs }) => ({
    all: bots,
    defaultId,
    pins: prefs.pins,
  }));
  const bots = useMemo(() => askable(all, defaultId, pins), [all, defaultId, pins]);
  const [picked, setPicked] = useState(() => storage.getItem(pickedKey));
  const [meant, setMeant] = useState<string>();
  const find = (wanted?: string | null) => bots.find(({ id }) => id === wanted);
  const bot = (written && find(meant)) || find(picked) || bots[0];
  if (meant !== bot?.id) setMeant(bot?.id);
  const pick = (id: string) => {
    setPicked(id);
    setMeant(id);
  };
  return {
    bots,
    bot,
    defaultId,
    pick,
    keep(id) {
      pick(id);
      storage.setItem(pickedKey, id);
    },
  };
}
