import { useCallback, useMemo, useState, useSyncExternalStore } from "react";
import { isOwner } from "../../../shared/link.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { createReplies } from "../../app/model/running-words.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { said } from "../../app/model/text.ts";
import { useStore } from "../../app/store/store.ts";
import { createRows, createRunningRows } from "./rows.ts";
import { nobody } from "./Spoken.tsx";
import { useView } from "./view.ts";

/** The chat's rows as the store holds them now, and what else its list is drawn from. */
export function useChatRows() {
  const { chat, room, store } = useView();
  const [now] = useStore((state) => {
    const turn = state.live[keyOf(chat)];
    return {
      lines: state.lines[chat],
      loaded: state.loaded[chat] === true,
      hidden: state.hiddenLines[chat],
      seen: state.entry?.id === chat ? state.entry.seen : undefined,
      trails: state.trails,
      threads: state.threads,
      bots: state.bots,
      member: !isOwner(state.link),
      busy: turn !== undefined,
      workers: turn?.workers,
      looking: (turn?.steps.length ?? 0) > 0,
      held: turn?.held,
    };
  });
  const { lines = [], loaded, hidden, seen, member, busy, workers, looking } = now;
  const trails = useMemo(
    () => (room ? [] : now.trails.filter(({ sessionKey }) => sessionKey?.startsWith(`agent:${chat}:`))),
    [now.trails, chat, room],
  );
  const threaded = useMemo(
    () => new Set(Object.values(now.threads).flatMap(({ bot, from }) => (bot === chat && from ? from : []))),
    [now.threads, chat],
  );
  const bots = rosterOf(now.bots);
  const company = useMemo(() => (room ? { bots, member } : nobody), [room, bots, member]);
  useSpeaks(chat);
  const [follow] = useState(createReplies);
  const { texts, keys } = follow(store.snapshot().live[keyOf(chat)], lines);
  const [make] = useState(createRows);
  const rows = make(lines, { hidden, seen, trails, threaded, busy, workers, looking, keys });
  const [makeRunning] = useState(createRunningRows);
  const running = makeRunning(texts, rows.at(-1)?.line);
  return { rows, running, loaded, busy, bots, company };
}

/** Draws again when a running reply begins to say something; its further words are drawn where they stand. */
function useSpeaks(chat: string): void {
  const { store } = useView();
  const subscribe = useCallback((listener: () => void) => store.subscribe(listener, true), [store]);
  useSyncExternalStore(subscribe, () => said(store.snapshot().live[keyOf(chat)]?.text ?? "") !== "");
}
