import { useLayoutEffect, useMemo, useState } from "react";
import { shape, string } from "../../../shared/read.ts";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { useWords } from "../kit/words.ts";
import { askable } from "./bots.ts";

const pickedKey = "halvex.quick.bot";

/** Nobody. */
const none = { id: "", name: "" };
const readMeant = shape({ id: string, name: string });

interface Picked {
  /** Whom the panel can ask. */
  bots: readonly Bot[];
  /** Whom it asks; nobody while there is no Bot. */
  bot?: Bot;
  /** The name of the Bot for whom the question was begun, where that is gone: nobody has agreed to ask another one yet. */
  gone?: string;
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
  const [meant, mean] = useWords("quick question for", none, readMeant);
  const find = (wanted?: string | null) => bots.find(({ id }) => id === wanted);
  const bot = (written && find(meant.id)) || find(picked) || bots[0];
  const gone = written && bot && meant.id && !find(meant.id) ? meant.name : undefined;
  const { id, name } = bot ?? none;
  useLayoutEffect(() => {
    if (id && gone === undefined) mean({ id, name });
  }, [id, name, gone, mean]);
  const pick = (id: string) => {
    setPicked(id);
    mean({ id, name: find(id)?.name ?? "" });
  };
  return {
    bots,
    bot,
    gone,
    defaultId,
    pick,
    keep(id) {
      pick(id);
      storage.setItem(pickedKey, id);
    },
  };
}
