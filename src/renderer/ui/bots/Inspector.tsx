import { type CSSProperties, type ReactNode, useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { useStore } from "../../app/store/store.ts";
import { hearPage } from "../../app/surroundings/events.ts";
import { Named } from "../kit/acting.ts";
import { hearEscape, writes } from "../kit/keyboard.ts";
import { useFocusBack } from "../kit/layers.ts";
import { useNarrow } from "../kit/narrow.ts";
import { sidebarWidth, usePaneResize } from "../kit/pane.tsx";
import { isWriting } from "../kit/writing.ts";
import { BotPanel } from "./BotPanel.tsx";
import styles from "./Inspector.module.css";
import { RoomPanel } from "./RoomPanel.tsx";

interface InspectorProps {
  /** A Bot or a room. */
  id: string;
  /** The page to open at. */
  start?: string;
  onClose(): void;
}

/** All about a Bot or a room, beside the chat. */
export function Inspector({ id, start, onClose }: InspectorProps) {
  const [{ room, name = "" }] = useStore(({ bots }) => {
    const bot = bots.find((bot) => bot.id === id);
    return { room: bot?.room, name: bot?.name };
  });
  return (
    <AsideFrame onClose={onClose}>
      <Named value={name}>
        {room ? (
          <RoomPanel key={id} id={id} onClose={onClose} />
        ) : (
          <BotPanel key={`${id} ${start}`} id={id} start={start} onClose={onClose} />
        )}
      </Named>
    </AsideFrame>
  );
}

/** What lies over the window takes Escape first. */
const above = '[role="dialog"],[role="alertdialog"],[role="menu"],[role="listbox"]';

function AsideFrame({ onClose, children }: { onClose(): void; children: ReactNode }) {
  const [{ width: stored, sidebar }, store] = useStore(({ prefs }) => ({
    width: prefs.asideWidth,
    sidebar: sidebarWidth(prefs),
  }));
  useEffect(() => hearEscape(() => document.querySelector(above) || onClose()), [onClose]);
  const frame = useRef<HTMLDivElement>(null);
  useFocusBack();
  const narrow = useNarrow();
  const covers = useRef(narrow);
  // Whoever opened it by a key goes on in it, and where it covers the chat everybody; beside it the draft has the keys.
  useEffect(() => {
    // The menu that led here gives the focus back first.
    queueMicrotask(() => {
      if (!covers.current && !document.activeElement?.matches("button:focus-visible")) return;
      frame.current?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus();
    });
  }, []);
  useEffect(() => (narrow ? hearPage("halvex:begun", onClose) : undefined), [narrow, onClose]);
  const { width, fits, handle } = usePaneResize({
    stored,
    onStore: (asideWidth) => store.setPrefs({ asideWidth }),
    sidebar,
    base: 320,
    min: 280,
    collapseBelow: 244,
    onCollapse: onClose,
    label: "调整详情面板大小",
  });
  // What lies over the chat goes as soon as the person turns to that.
  const floats = !fits && !narrow;
  useEffect(() => {
    if (!floats) return;
    const turn = ({ target }: Event) => {
      const pressed = target as Element;
      // A file that was opened from here lies over both. The chat's head opens and closes this.
      if (!frame.current?.inert && pressed.closest("main") && !pressed.closest("header")) onClose();
    };
    /** The draft takes the letter once nothing lies over it. */
    const write = (event: KeyboardEvent) => {
      if (writes(event) && !frame.current?.inert && !isWriting() && !document.querySelector(above))
        flushSync(onClose);
    };
    const ending = new AbortController();
    const early = { capture: true, signal: ending.signal };
    addEventListener("pointerdown", turn, early);
    addEventListener("beforeinput", turn, early);
    addEventListener("keydown", write, early);
    return () => ending.abort();
  }, [floats, onClose]);
  return (
    <div
      ref={frame}
      className={styles.frame}
      data-floats={floats || undefined}
      style={{ "--width": `${width}px` } as CSSProperties}
    >
      {handle}
      {children}
    </div>
  );
}
