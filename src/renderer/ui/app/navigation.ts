import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { record } from "../../../shared/read.ts";
import type { Panel } from "../../app/panel.ts";
import { type Route, setRouter } from "../../app/route.ts";
import { useOps } from "../../app/store/store.ts";
import { choose } from "../entry/choose.ts";
import { watchFirstRun } from "../entry/first-run.ts";
import { closeSheets, dropQuestions, leave } from "../kit/layers.ts";
import { isNarrow, isSmall } from "../kit/narrow.ts";
import { unasked } from "../kit/unasked.ts";
import { turnAway } from "../kit/writing.ts";

/** What the person sees, be it the list, the open chat or what lies over them, and all ways between these. */
export function useNavigation(joined: boolean) {
  const store = useOps();
  const [before, setBefore] = useState(joined);
  const [panel, setPanel] = useState<Panel>();
  const [offer, setOffer] = useState<string>();
  const [inList, setInList] = useState(true);
  const open = useRef(panel);
  useLayoutEffect(() => {
    open.current = panel;
  });
  /** A key or a link may take away what somebody writes in. */
  const turn = useCallback((next: (now?: Panel) => Panel | undefined) => {
    const to = next(open.current);
    // The settings ask by themselves; the apps begin anew.
    if (to?.kind === open.current?.kind && to?.kind !== "apps") setPanel(to);
    else leave(() => setPanel(to));
  }, []);
  // What was open belonged to the gateway that was left, or to nobody's.
  if (joined !== before) {
    setBefore(joined);
    setPanel(undefined);
  }

  const showChat = useCallback(
    (id?: string) => {
      if (id !== undefined) choose(store, id);
      setInList(false);
    },
    [store],
  );
  /** Leads to a chat from elsewhere, for its latest: nothing may lie over it. The details beside it become its own. */
  const leadToChat = useCallback(
    (id?: string) =>
      leave(() => {
        closeSheets();
        if (open.current?.kind !== "profile" || isNarrow()) setPanel(undefined);
        store.unwatch();
        if (isSmall()) store.openThread();
        showChat(id);
        if (id !== undefined) store.reveal(id);
      }),
    [store, showChat],
  );

  useEffect(() => {
    const holds = (id: unknown): id is string => store.snapshot().bots.some((bot) => bot.id === id);
    const follow = (to: Route) => {
      turnAway();
      if (to.kind === "bot" && !holds(to.id)) return;
      dropQuestions();
      if (to.kind === "template") setOffer(to.id);
      else if (to.kind === "settings") turn(() => to);
      else if (to.kind === "apps") turn(() => ({ kind: "apps", start: to.focus }));
      else leadToChat(to.id);
    };
    setRouter(follow);
    /** Where the person was before a Bot's chat stood there for its work on the screen. */
    let before: string | undefined;
    const ends = [
      // The window is small while a Bot operates the screen: it shows that Bot's chat alone.
      store.host.onEvent(({ event, payload }) => {
        const { on, agentId } = record(payload);
        if (event !== "host.compact") return;
        const show = () => {
          before ??= store.snapshot().selection;
          if (holds(agentId)) store.select(agentId);
          setInList(false);
          setPanel(undefined);
        };
        const goBack = () => {
          if (holds(before) && store.snapshot().selection === agentId) store.select(before);
          before = undefined;
        };
        unasked(() => (on === true ? leave(show) : goBack()));
      }),
      watchFirstRun(
        store,
        () => open.current !== undefined,
        () => setPanel({ kind: "guide" }),
        () => setPanel((now) => (now?.kind === "guide" ? undefined : now)),
      ),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [store, leadToChat, turn]);

  return { panel, setPanel, turn, offer, setOffer, inList, setInList, showChat, leadToChat };
}
