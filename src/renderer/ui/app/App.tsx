import { useCallback, useDeferredValue, useEffect, useLayoutEffect, useRef, useState } from "react";
import { type Route, route, setRouter } from "../../app/route.ts";
import { useStore } from "../../app/store/store.ts";
import { Chat } from "../chat/Chat.tsx";
import { Connect } from "../connect/Connect.tsx";
import { Inspector, Onboarding, ThreadPane, Watch } from "../later.tsx";
import { TemplateOffer } from "../offer/TemplateOffer.tsx";
import { Sidebar } from "../sidebar/Sidebar.tsx";
import styles from "./App.module.css";
import { freshOf, primaryOf, watchFirstRun } from "./first-run.ts";
import { useShortcuts } from "./keys.ts";
import { useNarrow } from "./narrow.ts";
import { Panels } from "./Panels.tsx";
import type { Panel } from "./panel.ts";
import { reportPresence } from "./presence.ts";
import { useTheme } from "./theme.ts";
import { reportTray } from "./tray.ts";

/** The root of the main window. */
export function App() {
  const [{ linked, selection, thread, watching }, store] = useStore(
    ({ link: { phase, pairing }, selection, thread, threads, watching }) => ({
      linked: phase !== "unpaired" && phase !== "approval" && !pairing,
      selection,
      thread: thread !== undefined && threads[thread]?.bot === selection ? thread : undefined,
      watching,
    }),
  );
  const [panel, setPanel] = useState<Panel>();
  const [offer, setOffer] = useState<string>();
  const [inList, setInList] = useState(true);
  const narrow = useNarrow();
  /** The Bots stand there before the chat, which takes longer to draw. */
  const painted = useDeferredValue(true, false);
  useTheme();
  useShortcuts(store, setPanel);

  const onPanel = useCallback((next?: Panel) => setPanel(next), []);
  const leaveList = useCallback(() => setInList(false), []);
  const showList = useCallback(() => setInList(true), []);
  const closePanel = useCallback(() => setPanel(undefined), []);
  const showChat = useCallback(
    (id: string) => {
      store.select(id);
      setInList(false);
    },
    [store],
  );

  const open = useRef(panel);
  useLayoutEffect(() => {
    open.current = panel;
  });

  useEffect(() => {
    const holds = (id: unknown): id is string => store.snapshot().bots.some((bot) => bot.id === id);
    const follow = (to: Route) => {
      if (to.kind === "template") setOffer(to.id);
      else if (to.kind === "settings") setPanel(to);
      else if (to.kind === "apps") setPanel({ kind: "apps", start: to.focus });
      else if (holds(to.id)) showChat(to.id);
    };
    setRouter(follow);
    const ends = [
      store.host.onOpen(route),
      store.host.onEvent(({ event, payload }) => {
        const { on, agentId } = (payload ?? {}) as { on?: unknown; agentId?: unknown };
        if (event !== "host.compact" || on !== true) return;
        if (holds(agentId)) store.select(agentId);
        setInList(false);
        setPanel(undefined);
      }),
      watchFirstRun(
        store,
        () => open.current !== undefined,
        () => setPanel({ kind: "guide" }),
      ),
      reportPresence(store),
      reportTray(store),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [store, showChat]);

  /** Asked for the profile that is open already, the chat closes it. */
  const onChatPanel = useCallback(
    (next?: Panel) =>
      setPanel((open) => {
        const same = open?.kind === "profile" && next?.kind === "profile" && next.page === undefined;
        return same && next.id === (store.snapshot().selection ?? open.id) ? undefined : next;
      }),
    [store],
  );

  if (!linked) return <Connect />;
  if (panel?.kind === "guide") {
    const done = () => {
      setPanel(undefined);
      const primary = primaryOf(store.snapshot());
      if (primary !== undefined) showChat(primary);
    };
    return <Onboarding fresh={freshOf(store.snapshot()) ?? false} onDone={done} />;
  }
  return (
    <>
      <div className={styles.window} data-view={narrow ? (inList ? "list" : "chat") : undefined}>
        <div className={styles.list}>
          <Sidebar onPanel={onPanel} onOpen={leaveList} />
        </div>
        <div className={styles.chat}>
          {painted && <Chat onPanel={onChatPanel} onBack={narrow ? showList : undefined} />}
        </div>
        {thread !== undefined ? (
          <ThreadPane threadKey={thread} />
        ) : (
          panel?.kind === "profile" && (
            <Inspector id={selection ?? panel.id} start={panel.page} onClose={closePanel} />
          )
        )}
      </div>
      {panel && <Panels open={panel} onPanel={onPanel} onChat={showChat} />}
      {offer !== undefined && <TemplateOffer code={offer} onClose={() => setOffer(undefined)} />}
      {watching && (
        <Watch
          key={`${watching.id} ${watching.teach}`}
          botId={watching.id}
          teach={watching.teach}
          onClose={store.unwatch}
        />
      )}
    </>
  );
}
