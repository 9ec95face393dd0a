/*
 * Draws one of three pages: the way to connect while the person has not joined, the guide while
 * its panel is open, and otherwise the list and the chat with panels and a watched screen over
 * them. The store gives the link, the open chat and the looks; navigation gives the panel and
 * whether the list is seen. The buttons around the page follow from both, and presses on them come
 * back through useChrome into the same setters. Every hook of App stands before the first early
 * return, as React needs their order to stay the same.
 */
import { useLayoutEffect } from "react";
import { Guard } from "../../../src/renderer/ui/app/Guard.tsx";
import { freshOf, markOnboarded, primaryOf } from "../../../src/renderer/ui/entry/first-run.ts";
import { type Code, useCode } from "../../../src/renderer/ui/kit/code.ts";
import { closeTop, useLies } from "../../../src/renderer/ui/kit/layers.ts";
import { useNarrow } from "../../../src/renderer/ui/kit/narrow.ts";
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import { isJoined, isOwner } from "../../../src/shared/link.ts";
import { useStore } from "../../store/store.ts";
import type { ChatProps } from "../chat/Chat.tsx";
import { Sidebar } from "../sidebar/Sidebar.tsx";
import styles from "./App.module.css";
import { usePainted } from "./after-paint.ts";
import { useChrome } from "./chrome.ts";
import { useDevice } from "./device.ts";
import { useNavigation } from "./navigation.ts";
import { Panels } from "./Panels.tsx";
import type { Panel } from "./panel.ts";
import { useKeys } from "./shortcuts.ts";
import { useToolbar } from "./use-toolbar.ts";
import { useRail } from "./viewport.ts";
import { Watching } from "./Watching.tsx";

const Connect = opened(async () => (await import("../connect/Connect.tsx")).Connect);
const Onboarding = opened(async () => (await import("../guide/Onboarding.tsx")).Onboarding);

const chat: Code<ChatProps> = { load: async () => (await import("../chat/Chat.tsx")).Chat };

/** The open chat, whose code is no part of the start: the list comes first. */
function Chat(props: ChatProps) {
  const { View, failed } = useCode(chat);
  // Thrown while drawing, so it reaches the Guard around the chat and not only a log.
  if (failed) throw new Error("the chat's code did not come");
  return View && <View {...props} />;
}

/** The root of the phone's page. */
export function App() {
  const [now, store] = useStore(({ link, selection, bots, defaultId, prefs }) => {
    // A selection that names no listed Bot counts as no open chat. `primary` may then be true,
    // when defaultId is undefined as well, so it is passed on only together with `open`.
    const open = bots.find(({ id }) => id === selection);
    return {
      phase: link.phase,
      pairing: link.pairing === true,
      member: !isOwner(link),
      theme: prefs.theme,
      compact: prefs.compact,
      open,
      primary: open?.id === defaultId,
    };
  });
  const { phase, open } = now;
  const inside = isJoined(now);
  const ready = phase === "ready";
  const narrow = useNarrow();
  const rail = useRail();
  const device = useDevice();
  const nav = useNavigation({ unpaired: phase === "unpaired", chat: open?.id, narrow });
  const { panel, setPanel, turn, close, inList, setInList, covered, showChat } = nav;
  // The list is seen first: the chat that it covers waits.
  const drawn = usePainted();
  const guided = panel?.kind === "guide";
  const sheet = useLies("sheet");
  const asked = useLies("question", "file");

  // A layout effect runs before the browser paints, so no frame shows the old theme.
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = now.theme;
  }, [now.theme]);
  useKeys(store, inside, turn);

  useChrome((id) => {
    // These two ids are panel kinds as well; the others need a translation. Ids that begin with
    // "more:" match nothing here and pass by.
    if (id === "new" || id === "apps") setPanel({ kind: id });
    else if (id === "search") setPanel({ kind: "palette" });
    else if (id === "account") setPanel({ kind: "settings" });
    else if (id === "back") setInList(true);
    else if (id === "close") closeTop();
  });
  // The guide is a panel, too: without `!guided` a narrow page would get a close button over it.
  useToolbar({
    inside: inside && !guided,
    narrow,
    rail,
    panel: panel !== undefined || sheet,
    asked,
    inList,
    chat: open && { room: open.room === true, primary: now.primary },
    ready,
    member: now.member,
    device,
  });

  if (!inside)
    return (
      <div className={styles.whole}>
        <Connect />
      </div>
    );
  if (guided) {
    // Reads the store anew when the guide ends, so a primary Bot that was made during the guide is
    // found. Without one the page stays where it was.
    const done = () => {
      markOnboarded(store.storage);
      close();
      const primary = primaryOf(store.snapshot());
      if (primary !== undefined) showChat(primary);
    };
    return (
      <div className={styles.whole}>
        <Onboarding fresh={freshOf(store.snapshot(), store) ?? false} onDone={done} />
      </div>
    );
  }
  // A profile asked for while one is open closes it, but a request with a page goes through: {
  // page: "files" } turns the open profile to its files.
  const toggleProfile = (next?: Panel) =>
    setPanel(next?.kind === "profile" && !next.page && panel?.kind === "profile" ? undefined : next);
  // With no open chat a narrow page shows the list even when inList is false, the same rule by
  // which toolbarOf picks its buttons. `|| undefined` leaves data-compact out altogether, as React
  // would write false as the text "false".
  return (
    <>
      <div
        className={styles.window}
        data-view={narrow ? (inList || !open ? "list" : "chat") : undefined}
        data-compact={(!narrow && now.compact) || undefined}
      >
        <div className={styles.list}>
          <Sidebar onPanel={setPanel} onOpen={showChat} />
        </div>
        <div className={styles.chat}>
          {/* Whoever comes back to a chat finds it tried anew: its code may not have come in a tunnel. */}
          <Guard title="这个对话没能显示出来" of={`${open?.id} ${covered}`} onAgain={() => setInList(true)}>
            {(drawn || !covered) && (
              <Chat
                sought={nav.sought?.chat === open?.id ? nav.sought : undefined}
                onPanel={toggleProfile}
                onBack={narrow ? () => setInList(true) : undefined}
              />
            )}
          </Guard>
        </div>
      </div>
      <Panels panel={panel} onPanel={setPanel} onChat={showChat} onTalk={nav.talk} onClose={close} />
      <Watching />
    </>
  );
}
