import { useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { WordButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { type MenuItem, type Point, PopMenu } from "../../../src/renderer/ui/kit/Menu.tsx";
import { useNarrow } from "../../../src/renderer/ui/kit/narrow.ts";
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import { isOwner } from "../../../src/shared/link.ts";
import type { ChromeHost } from "../../native.ts";
import { useStore } from "../../store/store.ts";
import { usePainted } from "../app/after-paint.ts";
import type { OnPanel } from "../app/panel.ts";
import { railWidth } from "../app/viewport.ts";
import { NarrowFoot, NarrowTop, WideFoot, WideTop } from "./Bars.tsx";
import { DraggingOf, useDragging } from "./drag.ts";
import { type EntryProps, Row, Tile } from "./Entry.tsx";
import { GroupHead } from "./GroupHead.tsx";
import { chatMenu, type OpenMenu } from "./menus.ts";
import styles from "./Sidebar.module.css";

/** Most lists have chats, and need no other word on a connection that is soon there. */
const Banner = opened(async () => (await import("../chat/Banner.tsx")).Banner);
const DeleteEntry = opened(async () => (await import("../kit/entry.tsx")).DeleteEntry);

interface SidebarProps {
  onPanel: OnPanel;
  onOpen(id: string): void;
}

const lowestRow = 56;

/** The list of chats. */
export function Sidebar({ onPanel, onOpen }: SidebarProps) {
  const [now, store] = useStore(({ bots, prefs, listed, link, farewell }) => ({
    bots,
    prefs,
    listed,
    farewell,
    ready: link.phase === "ready",
    member: !isOwner(link),
  }));
  const { bots, prefs } = now;
  const [menu, setMenu] = useState<{ at: Point; items: readonly MenuItem[]; above: boolean }>();
  const [renaming, rename] = useState<string>();
  const [removing, remove] = useState<Bot>();
  const { problem, act, tell } = useActing();
  const narrow = useNarrow();
  const native = (store.host as ChromeHost).chrome !== undefined;
  const dragging = useDragging();
  // Each row delays the first picture, whether it is in sight or not.
  const rows = usePainted() ? undefined : Math.ceil(innerHeight / lowestRow);

  const openMenu: OpenMenu = (at, items, above = false) => setMenu({ at, items, above });
  const pins = store.pinned();
  const groups = store.groups();
  const shown = bots.filter(({ id }) => !pins.includes(id) && !prefs.hidden?.includes(id));
  const loose = store.arrange(shown.filter(({ id }) => !store.groupOf(id)));
  const byId = (ids: readonly string[], from: readonly Bot[]) =>
    ids.flatMap((id) => from.find((bot) => bot.id === id) ?? []);

  const entry = (bot: Bot, zone: string): EntryProps => ({
    bot,
    zone,
    renaming: renaming === bot.id,
    onRenamed(typed) {
      rename(undefined);
      const name = typed?.trim();
      if (!name || name === bot.name) return;
      const work = () => (bot.room ? store.renameRoom(bot.id, name) : store.update(bot.id, { name }));
      void act(`${bot.id} ${name}`, work, undefined, "没改成");
    },
    onOpen,
    onMenu: (at, one) => openMenu(at, chatMenu(store, one, { onPanel, rename, remove })),
  });
  const bars = { ...now, onPanel, openMenu };

  return (
    <nav className={styles.sidebar} aria-label="聊天" data-compact={(!narrow && prefs.compact) || undefined}>
      {narrow ? !native && <NarrowTop {...bars} /> : <WideTop {...bars} compact={prefs.compact} />}
      {narrow && !now.ready && (
        <div className={bots.length > 0 ? styles.late : undefined}>
          <Banner />
        </div>
      )}
      <DraggingOf value={dragging}>
        <div className={styles.list}>
          {now.farewell && (
            <div className={styles.farewell} role="alert">
              <p>{now.farewell}</p>
              <WordButton onClick={store.endFarewell}>知道了</WordButton>
            </div>
          )}
          {pins.length > 0 ? (
            <div className={styles.pins} {...dragging.onto("pins", { zone: "pins" })}>
              {byId(pins, bots).map((bot) => (
                <Tile key={bot.id} {...entry(bot, "pins")} alone={pins.length === 1} />
              ))}
            </div>
          ) : (
            dragging.id !== undefined && (
              <div className={styles.drop} {...dragging.onto("pins", { zone: "pins" })}>
                拖到这里置顶
              </div>
            )
          )}
          {groups.map((group) => (
            <section key={group.id}>
              <GroupHead
                group={group}
                members={byId(group.bots, shown)}
                renaming={renaming === group.id}
                onRename={rename}
                openMenu={openMenu}
                target={dragging.onto(`group:${group.id}`, { zone: group.id })}
              />
              {!group.folded &&
                byId(group.bots, shown)
                  .slice(0, rows)
                  .map((bot) => <Row key={bot.id} {...entry(bot, group.id)} />)}
              {!group.folded && byId(group.bots, shown).length === 0 && (
                <p className={styles.note} {...dragging.onto(`empty:${group.id}`, { zone: group.id })}>
                  把 Bot 拖到这里
                </p>
              )}
            </section>
          ))}
          {groups.length > 0 && (loose.length > 0 || dragging.id !== undefined) && (
            <div className={styles.head} {...dragging.onto("loose", { zone: "loose" })}>
              其他
            </div>
          )}
          {loose.slice(0, rows).map((bot) => (
            <Row key={bot.id} {...entry(bot, "loose")} />
          ))}
          {!now.listed && now.ready && bots.length === 0 && <p className={styles.note}>正在读取…</p>}
          {problem && (
            <div className={styles.problem} role="alert">
              {problem}
              <WordButton onClick={() => tell()}>知道了</WordButton>
            </div>
          )}
        </div>
      </DraggingOf>
      {narrow ? !native && <NarrowFoot {...bars} /> : <WideFoot {...bars} />}
      {menu && (
        <PopMenu
          at={menu.at}
          items={menu.items}
          side={menu.above ? "top" : "bottom"}
          blocked={railWidth()}
          onClose={() => setMenu(undefined)}
        />
      )}
      {removing && <DeleteEntry bot={removing} onClose={() => remove(undefined)} />}
    </nav>
  );
}
