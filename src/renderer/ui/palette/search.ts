import { useEffect, useMemo, useState } from "react";
import { record } from "../../../shared/read.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { hitsOf, type SearchHit } from "./hits.ts";
import { type LoadedHit, readOn, search } from "./loaded.ts";

const pauseMs = 400;
const limit = 25;

interface Answer {
  /** What was asked. */
  query: string;
  hits: SearchHit[];
  truncated: boolean;
}

interface Found {
  /** What the gateway found last; older than the search text while it is asked again. */
  answer?: Answer;
  searching: boolean;
  /** The gateway can't be asked, or doesn't answer: what the window holds is all that is searched. */
  alone: boolean;
}

/** Asks the gateway for messages at each pause in typing. */
export function useGatewaySearch(query: string): Found {
  const [ready, store] = useStore(({ link }) => link.phase === "ready");
  const [answer, setAnswer] = useState<Answer>();
  const [failed, setFailed] = useState(false);
  const [searching, setSearching] = useState(false);
  useEffect(() => {
    const wanted = query !== "" && ready;
    setSearching(wanted);
    if (!wanted) {
      setAnswer(undefined);
      return undefined;
    }
    let newest = true;
    const ask = async () => {
      const scope = { excludeCron: true, excludeSystem: true };
      const reply = await store.host.call("sessions.search", { query, limit, scope }).catch(() => undefined);
      if (!newest) return;
      setSearching(false);
      setFailed(reply === undefined);
      if (reply === undefined) return;
      const { bots, threads } = store.snapshot();
      const { results, truncated } = record(reply);
      const roster = rosterOf(bots);
      setAnswer({
        query,
        hits: hitsOf(results, (chat) => roster.has(chat), threads),
        truncated: truncated === true,
      });
    };
    const timer = setTimeout(ask, pauseMs);
    return () => {
      newest = false;
      clearTimeout(timer);
    };
  }, [query, ready, store]);
  const alone = query !== "" && !searching && (failed || !ready);
  return { answer: failed ? undefined : answer, searching, alone };
}

/** Searches the messages that the window holds, as soon as idle time has read them. */
export function useLoadedSearch(words: readonly string[], wanted: boolean): readonly LoadedHit[] {
  const [{ lines, bots }] = useStore((state) => ({ lines: state.lines, bots: state.bots }));
  const [slices, setSlices] = useState(0);
  useEffect(() => {
    let idle = 0;
    const go = (deadline: IdleDeadline) => {
      const done = readOn(lines, () => deadline.timeRemaining() > 1);
      setSlices((count) => count + 1);
      if (!done) idle = requestIdleCallback(go);
    };
    idle = requestIdleCallback(go);
    return () => cancelIdleCallback(idle);
  }, [lines]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each slice has read more
  return useMemo(() => {
    const roster = rosterOf(bots);
    return wanted ? search(lines, words, (chat) => roster.has(chat)) : [];
  }, [lines, bots, words, wanted, slices]);
}
