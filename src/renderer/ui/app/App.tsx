import { type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { isJoined } from "../../../shared/link.ts";
import { record } from "../../../shared/read.ts";
import type { Panel } from "../../app/panel.ts";
import { type Route, setRouter } from "../../app/route.ts";
import { useStore } from "../../app/store/store.ts";
import { Connect } from "../connect/Connect.tsx";
import { choose } from "../entry/choose.ts";
import { freshOf, primaryOf, watchFirstRun } from "../entry/first-run.ts";
import { useFocusBack, useLayer } from "../kit/layers.ts";
import { isNarrow, useNarrow } from "../kit/narrow.ts";
import { opened } from "../kit/opened.tsx";
import { leave } from "../kit/unsaved.tsx";
import { keepFromDraft, turnAway } from "../kit/writing.ts";
import { TemplateOffer } from "../offer/TemplateOffer.tsx";
import styles from "./App.module.css";
import { Asked } from "./Asked.tsx";
import { reviveLink } from "./comeback.ts";
import { Layout } from "./Layout.tsx";
import { openThread } from "./OpenThread.tsx";
import { Panels } from "./Panels.tsx";
import { reportPresence } from "./presence.ts";
import { useShortcuts } from "./shortcuts.ts";
import { useTheme } from "./theme.ts";
import { reportTray } from "./tray.ts";
import { Watching } from "./Watching.tsx";

const Onboarding = opened(async () => (await import("../guide/Onboarding.tsx")).Onboarding);

/** The root of the main window. */
export function App() {
  const [joined, store] = useStore(({ link }) => isJoined(link));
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
    if (to?.kind === open.current?.kind) setPanel(to);
    else leave(() => setPanel(to));
  }, []);
  useTheme();
  useShortcuts(store, turn);
  // What was open belonged to the gateway that was left, or to nobody's.
  if (joined !== before) {
    setBefore(joined);
    setPanel(undefined);
  }

  const onPanel = useCallback((next?: Panel) => setPanel(next), []);
  const showChat = useCallback(
    (id?: string) => {
      if (id !== undefined) choose(store, id);
      setInList(false);
    },
    [store],
  );
  /** Leads to a chat from elsewhere: nothing may lie over it. The details beside it become its own. */
  const leadToChat = useCallback(
    (id?: string) =>
      leave(() => {
        if (open.current?.kind !== "profile" || isNarrow()) setPanel(undefined);
        setOffer(undefined);
        store.unwatch();
        showChat(id);
      }),
    [store, showChat],
  );

  useEffect(() => {
    const holds = (id: unknown): id is string => store.snapshot().bots.some((bot) => bot.id === id);
    const follow = (to: Route) => {
      turnAway();
      if (to.kind === "template") setOffer(to.id);
      else if (to.kind === "settings") turn(() => to);
      else if (to.kind === "apps") turn(() => ({ kind: "apps", start: to.focus }));
      else if (holds(to.id)) leadToChat(to.id);
    };
    setRouter(follow);
    const ends = [
      // The window is small while a Bot operates the screen: it shows that Bot's chat alone.
      store.host.onEvent(({ event, payload }) => {
        const { on, agentId } = record(payload);
        if (event !== "host.compact" || on !== true) return;
        leave(() => {
          keepFromDraft();
          if (holds(agentId)) store.select(agentId);
          setInList(false);
          setPanel(undefined);
        });
      }),
      watchFirstRun(
        store,
        () => open.current !== undefined,
        () => setPanel({ kind: "guide" }),
      ),
      reportPresence(store),
      reportTray(store),
      reviveLink(store),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [store, leadToChat, turn]);

  const narrow = useNarrow();
  /** The chats can't be seen, nor what waits in them. */
  const [hidden] = useStore(
    (state) =>
      (panel !== undefined && (narrow || panel.kind !== "profile")) ||
      offer !== undefined ||
      state.watching !== undefined ||
      (narrow && (inList || openThread(state) !== undefined)),
  );
  const guided = panel?.kind === "guide";
  const [fresh] = useStore((state, store) => guided && freshOf(state, store));
  // Whoever asks for the guide may be in another chat, with that of the primary Bot unread.
  useEffect(() => {
    const primary = fresh === undefined ? primaryOf(store.snapshot()) : undefined;
    if (primary !== undefined) void store.load(primary);
  }, [fresh, store]);

  if (!joined)
    return (
      <>
        <Connect />
        {panel?.kind === "settings" && <Panels open={panel} onPanel={onPanel} onChat={showChat} />}
      </>
    );
  const leaveGuide = () => {
    setPanel(undefined);
    const primary = primaryOf(store.snapshot());
    if (primary !== undefined) showChat(primary);
  };
  return (
    <>
      <Layout panel={panel} onPanel={onPanel} inList={inList} onList={setInList} covered={guided} />
      {guided && (
        <Guide>
          <Onboarding fresh={fresh ?? false} onDone={leaveGuide} />
        </Guide>
      )}
      {panel && <Panels open={panel} onPanel={onPanel} onChat={showChat} />}
      {offer !== undefined && (
        <TemplateOffer code={offer} onClose={() => setOffer(undefined)} onInstalled={() => leadToChat()} />
      )}
      <Watching />
      {(hidden || narrow) && <Asked inChat={!hidden} onChat={leadToChat} />}
    </>
  );
}

/** Lies over the whole window, and gives the focus back. */
function Guide({ children }: { children: ReactNode }) {
  useLayer("sheet");
  useFocusBack();
  return <div className={styles.guide}>{children}</div>;
}
