/*
 * Draws the main window: the connect screen until the link is joined, then the layout with
 * whatever lies over it. Navigation holds the open panel, the offer and whether the list shows;
 * the panels, the offer and the permission notice lead back to a chat through it. The window's
 * size and the layers on top decide what the person can see, and the notice speaks up only for
 * what they can't.
 */
import { type ReactNode, useEffect } from "react";
import { isJoined } from "../../../shared/link.ts";
import { useStore } from "../../app/store/store.ts";
import { freshOf, primaryOf } from "../entry/first-run.ts";
import { useFocusBack, useLayer, useLies } from "../kit/layers.ts";
import { useNarrow, useSmall } from "../kit/narrow.ts";
import { opened } from "../kit/opened.tsx";
import styles from "./App.module.css";
import { Asked } from "./Asked.tsx";
import { reviveLink } from "./comeback.ts";
import { Layout } from "./Layout.tsx";
import { useNavigation } from "./navigation.ts";
import { openThread } from "./OpenThread.tsx";
import { Panels } from "./Panels.tsx";
import { reportPresence } from "./presence.ts";
import { useShortcuts } from "./shortcuts.ts";
import { useTheme } from "./theme.ts";
import { reportTray } from "./tray.ts";
import { Watching } from "./Watching.tsx";

/**
 * These three are imported on first use, so a window that needs none of them doesn't load them.
 */
const Connect = opened(async () => (await import("../connect/Connect.tsx")).Connect);
const Onboarding = opened(async () => (await import("../guide/Onboarding.tsx")).Onboarding);
const TemplateOffer = opened(async () => (await import("../offer/TemplateOffer.tsx")).TemplateOffer);

/** The root of the main window. */
export function App() {
  const [joined, store] = useStore(({ link }) => isJoined(link));
  const nav = useNavigation(joined);
  const { panel, setPanel, offer, setOffer, inList, setInList, showChat, leadToChat } = nav;
  useTheme();
  useShortcuts(store, nav.turn);
  useEffect(() => {
    // Each of these returns the function that ends it; all are ended when the store changes or the
    // window's root goes away.
    const ends = [reportPresence(store), reportTray(store), reviveLink(store)];
    return () => {
      for (const end of ends) end();
    };
  }, [store]);

  const narrow = useNarrow();
  const small = useSmall();
  const [thread] = useStore((state) => openThread(state) !== undefined);
  // While a sheet lies on top, neither the chat nor the list counts as seen. An open thread covers
  // the chat only in a small window, a panel or the list only in a narrow one.
  const sheet = useLies("sheet");
  /** The chat can't be seen, nor what waits in it. */
  const hidden = sheet || (thread && small) || (narrow && (panel !== undefined || inList));
  const guided = panel?.kind === "guide";
  // False unless the guide is open. Undefined means that it can't be told yet, which makes the
  // effect below load the primary Bot's chat; until then the guide is drawn as not fresh.
  const [fresh] = useStore((state, store) => guided && freshOf(state, store));
  // Whoever asks for the guide may be in another chat, with that of the primary Bot unread.
  useEffect(() => {
    const primary = fresh === undefined ? primaryOf(store.snapshot()) : undefined;
    if (primary !== undefined) void store.load(primary);
  }, [fresh, store]);

  // This return must stay below all the hooks, since React needs the same ones at each render.
  // Settings are the one panel that opens without a link.
  if (!joined)
    return (
      <>
        <Connect />
        {panel?.kind === "settings" && <Panels open={panel} onPanel={setPanel} onChat={showChat} />}
      </>
    );
  // Closes the guide first, then shows the primary Bot's chat; without such a Bot it only closes.
  const leaveGuide = () => {
    setPanel(undefined);
    const primary = primaryOf(store.snapshot());
    if (primary !== undefined) showChat(primary);
  };
  return (
    <>
      <Layout panel={panel} onPanel={setPanel} inList={inList} onList={setInList} covered={guided} />
      {guided && (
        <Guide>
          <Onboarding fresh={fresh ?? false} onDone={leaveGuide} />
        </Guide>
      )}
      {panel && <Panels open={panel} onPanel={setPanel} onChat={showChat} />}
      {offer !== undefined && (
        <TemplateOffer
          code={offer}
          onClose={() => setOffer(undefined)}
          onInstalled={(bot) => {
            // The offer is cleared first, so that it no longer covers the new Bot's chat.
            setOffer(undefined);
            leadToChat(bot);
          }}
        />
      )}
      <Watching />
      <Asked
        inChat={!hidden}
        inList={!sheet && (!narrow || (inList && panel === undefined))}
        onChat={leadToChat}
      />
    </>
  );
}

/** Lies over the whole window, and gives the focus back. */
function Guide({ children }: { children: ReactNode }) {
  // Registers under the name that App asks useLies about, so the chat beneath counts as hidden.
  useLayer("sheet");
  useFocusBack();
  return <div className={styles.guide}>{children}</div>;
}
