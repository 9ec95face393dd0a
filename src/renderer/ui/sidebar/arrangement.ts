import { useMemo } from "react";
import { useStore } from "../../app/store/store.ts";
import { type Arrangement, arrange } from "./arrange.ts";

/** The entries as they stand now. */
export function useArrangement(): Arrangement {
  const [parts, store] = useStore(({ bots, defaultId, prefs }) => {
    const { pins, hidden, groups, order, looseAt } = prefs;
    return { bots, defaultId, pins, hidden, groups, order, looseAt };
  });
  return useMemo(() => arrange(parts.bots, parts.hidden, store), [parts, store]);
}
