import { useMemo, useState } from "react";
import { rosterOf } from "../../app/model/bots.ts";
import { keyOf } from "../../app/model/keys.ts";
import { useStore } from "../../app/store/store.ts";
import { createRows } from "./rows.ts";
import { nobody } from "./Spoken.tsx";
import { useView } from "./view.ts";

/** The chat's rows as the store holds them now, and what else its list is drawn from. */
export function useChatRows() {
  const { chat, room } = useView();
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
      member: state.link.access === "limited",
      busy: turn !== undefined,
      looking: (turn?.steps.length ?? 0) > 0,
    };
  });
  const { lines = [], loaded, hidden, seen, member, busy, looking } = now;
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
  const [make] = useState(createRows);
  const rows = make(lines, { hidden, seen, trails, threaded, busy, looking });
  return { rows, lines, loaded, busy, bots, company };
}
