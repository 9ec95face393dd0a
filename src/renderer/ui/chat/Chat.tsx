/*
 * Renders the selected chat: it finds the bot in the store, builds a view object for it, and hands
 * that to the parts below through ViewOf. Header, List and Dock share state through this view, so
 * a problem that Dock sets is shown by Problem here. Without a bot there is no view, and a hint or
 * a loading sign takes the place of it all. List and PinBar are keyed by the visit and start
 * afresh when it changes, while Header and Dock stay mounted.
 */
import { memo, useEffect, useMemo, useRef } from "react";
import { createPortal } from "react-dom";
import { rosterOf } from "../../app/model/bots.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import type { OnPanel } from "../../app/panel.ts";
import { useStore } from "../../app/store/store.ts";
import { hearPage, tellPage } from "../../app/surroundings/events.ts";
import { Named } from "../kit/acting.ts";
import { Icon } from "../kit/Icon.tsx";
import { Banner } from "../message/Banner.tsx";
import { QuoteSelection } from "../message/quoting/QuoteSelection.tsx";
import { toneStyle } from "../message/tone.ts";
import styles from "./Chat.module.css";
import { Dock } from "./Dock.tsx";
import { useFilesForDraft } from "./drop.ts";
import { useFindKey } from "./finding/key.ts";
import { PinBar } from "./finding/PinBar.tsx";
import { Header } from "./Header.tsx";
import { uncover } from "./jumps.ts";
import { List } from "./List.tsx";
import { Loading } from "./Loading.tsx";
import { OverChat } from "./over/Over.tsx";
import { useTyping } from "./typing.ts";
import { Viewers } from "./Viewers.tsx";
import { createView, useView, useViewState, ViewOf } from "./view.ts";

interface ChatProps {
  onPanel: OnPanel;
  /** Given in the narrow layout, where it leads back to the list of chats. */
  onBack?(): void;
  /** In a window of its own. */
  solo?: boolean;
  /** Something lies over all of it, so that nobody could see what they do there. */
  covered?: boolean;
}

/** The conversation of the selected chat; it stays while the person goes from one chat to the next. */
export const Chat = memo(function Chat({ onPanel, onBack, solo = false, covered = false }: ChatProps) {
  const [{ bot, listed, busy }, store] = useStore(({ bots, selection = "", listed, live }) => ({
    bot: rosterOf(bots).get(selection),
    listed,
    busy: live[keyOf(selection)] !== undefined,
  }));
  // The view outlives many renders but must call the newest onPanel. Reading it through a ref
  // keeps it out of the dependencies below, where each new function from the parent would replace
  // the view and the state in it.
  const panels = useRef(onPanel);
  panels.current = onPanel;
  const { id, room = false } = bot ?? {};
  // Undefined without a bot, rather than returning early here, because the hooks that follow have
  // to run in the same order on each render.
  const view = useMemo(
    () =>
      id === undefined
        ? undefined
        : createView({ chat: id, room, solo, store, onPanel: (panel) => panels.current(panel) }),
    [store, id, room, solo],
  );
  const { dropping, ...drop } = useFilesForDraft(view);
  const screen = useTyping(view);
  // While the chat is covered, the key for finding gets no view to act on.
  useFindKey(screen, covered ? undefined : view);
  // The bot here is the one that the event names, so a call meant for another chat does nothing.
  // What hearPage returns becomes the clean-up of the effect when the view changes.
  useEffect(() => view && hearPage("halvex:again", ({ bot }) => bot === view.chat && uncover(view)), [view]);

  if (!bot || !view) {
    return (
      <main className={styles.chat}>
        <div className={styles.strip} data-drag />
        <Banner />
        {listed ? (
          <p className={styles.empty}>还没有 Bot，点左下角新建一个</p>
        ) : (
          <div className={styles.waiting}>
            <Loading />
          </div>
        )}
      </main>
    );
  }
  // Only the conversation becomes inert when covered; Viewers, OverChat and QuoteSelection stand
  // beside it and do not.
  return (
    <main
      ref={screen}
      className={styles.chat}
      style={toneStyle(bot.look)}
      data-solo={solo || undefined}
      {...drop}
    >
      <ViewOf value={view}>
        <div className={styles.conversation} inert={covered}>
          <Header bot={bot} onPanel={view.onPanel} onBack={onBack} solo={solo} />
          <PinBar key={view.visit} />
          <Banner />
          <Named value={bot.name}>
            <List key={view.visit} bot={bot} />
          </Named>
          <div className={styles.foot}>
            <Dock bot={bot} busy={busy} />
            <Problem />
          </div>
        </div>
        <Viewers bot={bot} />
        <Named value={bot.name}>
          <OverChat bot={bot} />
        </Named>
        <QuoteSelection
          key={view.chat}
          scope={screen}
          label="添加到聊天"
          onQuote={(text) => tellPage("halvex:quote", { bot: view.chat, text })}
        />
      </ViewOf>
      {dropping &&
        createPortal(
          <div className={styles.drop}>
            <Icon name="attach" size={22} />
            松开即可附加
          </div>,
          // An open picture hides all that the chat shows itself.
          document.body,
        )}
    </main>
  );
});

function Problem() {
  const view = useView();
  const problem = useViewState("problem");
  // The status element stays in the page even when empty, since screen readers announce changes
  // within a region they already know. The button inside is a popover, which remains hidden until
  // showPopover is called; a click clears the problem and thereby removes it.
  return (
    <div role="status" data-beyond>
      {problem && (
        <button
          type="button"
          className={styles.toast}
          // Above a sheet that could not do its work, too.
          popover="manual"
          ref={(toast) => toast?.showPopover()}
          onClick={() => view.set({ problem: "" })}
        >
          {problem}
        </button>
      )}
    </div>
  );
}
