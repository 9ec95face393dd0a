import { memo, useCallback, useDeferredValue, useLayoutEffect, useRef } from "react";
import type { OnPanel, Panel } from "../../app/panel.ts";
import { useStore } from "../../app/store/store.ts";
import { Chat } from "../chat/Chat.tsx";
import { useNarrow } from "../kit/narrow.ts";
import { opened } from "../kit/opened.tsx";
import { isWriting } from "../kit/writing.ts";
import { Sidebar } from "../sidebar/Sidebar.tsx";
import styles from "./App.module.css";
import { Guard } from "./Guard.tsx";
import { openThread, ThreadPane } from "./OpenThread.tsx";

const Inspector = opened(async () => (await import("../bots/Inspector.tsx")).Inspector, "beside");

/** Panels come and go without the list drawing anew. */
const Bots = memo(Sidebar);

interface LayoutProps {
  panel?: Panel;
  onPanel: OnPanel;
  /** A narrow window shows its list, not the chat. */
  inList: boolean;
  onList(shown: boolean): void;
  /** Something lies over the whole window; what was begun here stays. */
  covered: boolean;
}

/** The list, the chat and what is open beside it. */
export function Layout({ panel, onPanel, inList, onList, covered }: LayoutProps) {
  const [{ selection, thread }, store] = useStore((state) => ({
    selection: state.selection,
    thread: openThread(state),
  }));
  const narrow = useNarrow();
  /** The Bots stand there before the chat, which takes longer to draw. */
  const painted = useDeferredValue(true, false);

  const profile = thread === undefined && panel?.kind === "profile" ? panel : undefined;
  const shown = profile && (selection ?? profile.id);
  const onChatPanel = useCallback(
    (next?: Panel) => {
      const asked = next?.kind === "profile";
      // A thread would cover the profile.
      if (asked && thread !== undefined) store.openThread();
      onPanel(asked && next.page === undefined && next.id === shown ? undefined : next);
    },
    [store, onPanel, thread, shown],
  );
  const toList = useCallback(() => onList(true), [onList]);
  const list = useRef<HTMLDivElement>(null);
  const inChat = useRef(!inList);
  // The way back leads to the entry of the chat that was left.
  useLayoutEffect(() => {
    if (narrow && inList && inChat.current && !isWriting())
      list.current?.querySelector<HTMLElement>("[aria-current]")?.focus({ preventScroll: true });
    inChat.current = !inList;
  }, [narrow, inList]);
  const toChat = useCallback(() => onList(false), [onList]);
  const chat = useRef<HTMLDivElement>(null);
  // A window that becomes narrow keeps in view where one writes.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the width asks for it
  useLayoutEffect(() => {
    if (!narrow || !isWriting()) return;
    const field = document.activeElement;
    if (list.current?.contains(field)) toList();
    if (!chat.current?.contains(field)) return;
    if (shown !== undefined) onPanel();
    if (thread !== undefined) store.openThread();
  }, [narrow]);

  return (
    <div
      className={styles.window}
      data-view={narrow ? (inList ? "list" : "chat") : undefined}
      data-panes
      inert={covered}
    >
      <div className={styles.list} ref={list} data-list>
        <Bots onPanel={onPanel} onOpen={toChat} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a window that becomes narrow shows the chat in which one was */}
      <div className={styles.chat} ref={chat} onFocus={narrow ? undefined : toChat}>
        {painted && (
          <Guard
            title="这个对话没能显示出来"
            of={selection}
            {...(narrow && { action: "返回", onAgain: toList })}
          >
            <Chat
              onPanel={onChatPanel}
              onBack={narrow ? toList : undefined}
              covered={narrow && (thread !== undefined || shown !== undefined)}
            />
          </Guard>
        )}
      </div>
      {thread !== undefined && <ThreadPane threadKey={thread} />}
      {profile && shown !== undefined && (
        <Inspector id={shown} start={profile.page} onClose={() => onPanel()} />
      )}
    </div>
  );
}
