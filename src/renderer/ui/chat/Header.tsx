/*
 * Builds the bar above a chat. In a window of its own it has a plain title and a search button;
 * elsewhere the title opens the profile and a further button asks for the menu, and onBack adds a
 * way back. The buttons set finding and over in the view, and the bar reads both again to show the
 * search field and the state of the menu button. Back sums up what is unread in the other chats,
 * while Threads tells of the background tasks of this one.
 */
import { useEffect, useMemo, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { unread } from "../../app/model/status.ts";
import { awaitingIn } from "../../app/model/telling.ts";
import type { OnPanel } from "../../app/panel.ts";
import { useStore } from "../../app/store/store.ts";
import { useCue } from "../../app/surroundings/cues.ts";
import { Face } from "../entry/Face.tsx";
import { IconButton } from "../kit/Button.tsx";
import { classes } from "../kit/classes.ts";
import { Icon } from "../kit/Icon.tsx";
import { hearEscape } from "../kit/keyboard.ts";
import { onMac } from "../kit/mac.ts";
import { ThreadList } from "../threads/ThreadList.tsx";
import { useThreads } from "../threads/useThreads.ts";
import { Find } from "./finding/Find.tsx";
import styles from "./Header.module.css";
import { useView, useViewState } from "./view.ts";

interface HeaderProps {
  bot: Bot;
  onPanel: OnPanel;
  onBack?(): void;
  solo: boolean;
}

/** Whose chat it is, and the ways out of it. */
export function Header({ bot, onPanel, onBack, solo }: HeaderProps) {
  // The button for the sidebar appears only in the wide main window; with onBack or solo the
  // compact setting has no effect here.
  const [folded, store] = useStore(({ prefs }) => prefs.compact && !onBack && !solo);
  const view = useView();
  const finding = useViewState("finding");
  const over = useViewState("over");
  const name = (
    <>
      <Figure bot={bot} />
      <span className={styles.name}>{bot.name}</span>
    </>
  );
  // The title checks detail, the number of clicks in a row, so that the second click of a double
  // click does not ask for the profile again. A click by keyboard has detail 0 and passes.
  return (
    <header
      className={styles.header}
      data-finding={finding && ""}
      data-drag
      data-lights={onMac && (solo || onBack) ? "" : undefined}
    >
      {folded && (
        <IconButton name="sidebar" label="展开侧栏" onClick={() => store.setPrefs({ compact: false })} />
      )}
      {onBack && <Back bot={bot} onBack={onBack} />}
      {solo ? (
        <h1 className={styles.who} title={bot.name}>
          {name}
        </h1>
      ) : (
        <h1>
          <button
            type="button"
            className={classes("who", styles.who)}
            title="查看详情"
            onClick={({ detail }) => detail < 2 && onPanel({ kind: "profile", id: bot.id })}
          >
            {name}
            <Icon name="chevron" size={13} />
          </button>
        </h1>
      )}
      <span className={styles.space} />
      {!solo && <Threads key={bot.id} chat={bot.id} />}
      {finding && <Find key={view.visit} asked={finding} />}
      {solo ? (
        <IconButton name="search" label="在聊天中查找" size={32} onClick={() => view.set({ finding: {} })} />
      ) : (
        <IconButton
          name="more"
          label="更多"
          size={32}
          aria-haspopup="menu"
          aria-expanded={over?.kind === "chat"}
          onClick={({ currentTarget }) => {
            // The lower right corner of the button, in coordinates of the visible page, is where
            // the menu is to appear.
            const { right: x, bottom: y } = currentTarget.getBoundingClientRect();
            view.set({ over: { kind: "chat", at: { x, y } } });
          }}
        />
      )}
    </header>
  );
}

/** Apart, for it answers what the person types. */
const Figure = ({ bot }: { bot: Bot }) => <Face bot={bot} size={24} mood={useCue(bot.id)} />;

function Back({ bot, onBack }: { bot: Bot; onBack(): void }) {
  const [{ bots, lines, seen }] = useStore(({ bots, lines, seen }) => ({ bots, lines, seen }));
  // Leaves out the chat in view: with 3 and 5 unread in two others and 2 here, the count is 8.
  // Zero shows no number, and anything above 99 shows as "99+".
  const count = useMemo(
    () => bots.reduce((sum, { id }) => sum + (id === bot.id ? 0 : unread(lines[id], seen[id])), 0),
    [bots, lines, seen, bot.id],
  );
  return (
    <button type="button" className={styles.back} aria-label="返回" onClick={onBack}>
      <Icon name="back" size={18} />
      {count > 0 && <span>{count > 99 ? "99+" : count}</span>}
    </button>
  );
}

/** The background tasks of the chat, while it has any. */
function Threads({ chat }: { chat: string }) {
  const own = useThreads(chat);
  // A thread counts as running if its status says so or a live turn exists under its key, and only
  // once if both hold.
  const [{ running, asks, answered }] = useStore((state) => ({
    running: own.filter(({ key, status }) => status === "running" || state.live[key]).length,
    asks: own.some(({ key }) => awaitingIn(state, key) !== undefined),
    answered: own.some(({ key }) => state.threadNews[key] !== undefined),
  }));
  // Header keys this component by the bot, so the list is closed again in the next chat.
  const [open, setOpen] = useState(false);
  // Escape is listened for only while the list is open; what hearEscape returns is the clean-up.
  useEffect(() => (open ? hearEscape(() => setOpen(false)) : undefined), [open]);
  // Has to come after the hooks, whose number must not change when the first thread appears.
  if (own.length === 0) return null;
  // The label tells one thing, by rank: running, then waiting for an answer, then new replies,
  // then the total. With two running and one asking it names the two, and only data-news hints at
  // the question.
  return (
    <>
      <button
        type="button"
        className={styles.threads}
        aria-label="后台任务"
        aria-expanded={open}
        data-running={running > 0 || undefined}
        data-news={asks || answered || undefined}
        onClick={() => setOpen(!open)}
      >
        <Icon name="thread" size={15} />
        {running > 0
          ? `${running} 个线程在跑`
          : asks
            ? "线程在等你回答"
            : answered
              ? "线程里有新回复"
              : `${own.length} 个线程`}
      </button>
      {open && (
        <>
          <div className={styles.veil} onPointerDown={() => setOpen(false)} />
          <ThreadList chat={chat} onClose={() => setOpen(false)} />
        </>
      )}
    </>
  );
}
