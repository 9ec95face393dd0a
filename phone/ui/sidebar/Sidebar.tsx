import { useState } from "react";
import type { SidebarGroup } from "../../../src/renderer/app/chats/prefs.ts";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { AppTile } from "../../../src/renderer/ui/kit/AppTile.tsx";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { initials } from "../../../src/renderer/ui/kit/initials.ts";
import { appLogos } from "../../../src/renderer/ui/kit/logos.ts";
import { type MenuItem, type Point, PopMenu } from "../../../src/renderer/ui/kit/Menu.tsx";
import { useNarrow } from "../../../src/renderer/ui/kit/narrow.ts";
import { NameField } from "../../../src/renderer/ui/sidebar/NameField.tsx";
import { messageOf } from "../../../src/shared/scrub.ts";
import type { ChromeHost } from "../../native.ts";
import { useOps, useStore } from "../../store/store.ts";
import { usePainted } from "../app/after-paint.ts";
import { useDevice } from "../app/device.ts";
import type { OnPanel } from "../app/panel.ts";
import { railWidth } from "../app/viewport.ts";
import { DeleteEntry } from "../kit/entry.tsx";
import { DraggingOf, useDragging } from "./drag.ts";
import { Chevron, type EntryProps, Row, Tile } from "./Entry.tsx";
import { accountMenu, chatMenu, groupMenu } from "./menus.ts";
import styles from "./Sidebar.module.css";

export interface SidebarProps {
  onPanel: OnPanel;
  onOpen(id: string): void;
}

const lowestRow = 56;

type OpenMenu = (at: Point, items: readonly MenuItem[], above?: boolean) => void;

/** The list of chats. */
export function Sidebar({ onPanel, onOpen }: SidebarProps) {
  const [now, store] = useStore(({ bots, prefs, listed, link }) => ({
    bots,
    prefs,
    listed,
    ready: link.phase === "ready",
    member: link.access === "limited",
  }));
  const { bots, prefs } = now;
  const [menu, setMenu] = useState<{ at: Point; items: readonly MenuItem[]; above: boolean }>();
  const [renaming, rename] = useState<string>();
  const [removing, remove] = useState<Bot>();
  const [problem, setProblem] = useState("");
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
      const renamed = bot.room ? store.renameRoom(bot.id, name) : store.update(bot.id, { name });
      renamed.catch((error) => setProblem(`没改成：${messageOf(error)}`));
    },
    onOpen,
    onMenu: (at, one) => openMenu(at, chatMenu(store, one, { onPanel, rename, remove })),
  });
  const bars = { ...now, onPanel, openMenu };

  return (
    <nav className={styles.sidebar} aria-label="聊天" data-compact={(!narrow && prefs.compact) || undefined}>
      {narrow ? !native && <NarrowTop {...bars} /> : <WideTop {...bars} compact={prefs.compact} />}
      <DraggingOf value={dragging}>
        <div className={styles.list}>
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
                count={byId(group.bots, shown).length}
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
            <p className={styles.problem} role="alert">
              {problem}
            </p>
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
      {removing && <DeleteEntry bot={removing} onClose={() => remove(undefined)} onProblem={setProblem} />}
    </nav>
  );
}

interface GroupHeadProps {
  group: SidebarGroup;
  count: number;
  renaming: boolean;
  onRename(id?: string): void;
  openMenu: OpenMenu;
  /** Takes what is dropped on it. */
  target: object;
}

function GroupHead({ group, count, renaming, onRename, openMenu, target }: GroupHeadProps) {
  const store = useOps();
  const { id, name, folded = false } = group;
  const items = () => groupMenu(store, id, onRename);
  if (renaming) {
    const done = (typed?: string) => {
      if (typed !== undefined) store.renameGroup(id, typed);
      onRename(undefined);
    };
    return (
      <div className={styles.head}>
        <NameField name={name} maxLength={24} label="分组名字" onDone={done} />
      </div>
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it open the same menu
    <div
      className={styles.head}
      {...target}
      onContextMenu={(event) => {
        event.preventDefault();
        openMenu({ x: event.clientX, y: event.clientY }, items());
      }}
    >
      <button
        type="button"
        aria-expanded={!folded}
        onClick={() => store.foldGroup(id)}
        onDoubleClick={() => onRename(id)}
      >
        <span className={styles.cut}>{name}</span>
        {folded && count > 0 && count}
        <Chevron open={!folded} />
      </button>
      <IconButton
        name="more"
        label={`${name} 的更多操作`}
        size={36}
        onClick={({ currentTarget }) => {
          const { left, bottom } = currentTarget.getBoundingClientRect();
          openMenu({ x: left, y: bottom }, items());
        }}
      />
    </div>
  );
}

interface BarProps {
  ready: boolean;
  member: boolean;
  onPanel: OnPanel;
  openMenu: OpenMenu;
}

function Account({ member, onPanel, openMenu, above = false }: BarProps & { above?: boolean }) {
  const device = useDevice();
  return (
    <button
      type="button"
      className={styles.me}
      aria-label="账户和设置"
      title={device ?? "账户和设置"}
      onClick={({ currentTarget }) => {
        const { left, top, bottom } = currentTarget.getBoundingClientRect();
        openMenu({ x: left, y: above ? top : bottom }, accountMenu(onPanel, member), above);
      }}
    >
      <span>{initials(device)[0]}</span>
    </button>
  );
}

const Make = ({ ready, member, onPanel }: BarProps) => (
  <IconButton
    name="plus"
    label="新建 Bot"
    size={44}
    iconSize={20}
    disabled={!ready || member}
    onClick={() => onPanel({ kind: "new" })}
  />
);

const NarrowTop = (props: BarProps) => (
  <header className={styles.bar}>
    <Account {...props} />
    <span className={styles.space} />
    <Make {...props} />
  </header>
);

const NarrowFoot = ({ ready, onPanel }: BarProps) => (
  <footer className={`${styles.bar} ${styles.foot}`}>
    <IconButton
      name="plug"
      label="连接应用"
      size={44}
      iconSize={20}
      disabled={!ready}
      onClick={() => onPanel({ kind: "apps" })}
    />
    <button type="button" className={styles.pill} onClick={() => onPanel({ kind: "palette" })}>
      <Icon name="search" size={16} />
      搜索
    </button>
  </footer>
);

function WideTop({ compact, ...props }: BarProps & { compact: boolean }) {
  const store = useOps();
  const fold = compact ? "展开侧栏" : "收起侧栏";
  return (
    <header className={styles.bar}>
      <h1>Halvex</h1>
      <IconButton
        className={styles.fold}
        name="sidebar"
        label={fold}
        hint={`${fold}（⌘\\）`}
        size={36}
        onClick={() => store.setPrefs({ compact: !compact })}
      />
      <IconButton
        name="search"
        label="搜索"
        hint="搜索（⌘K）"
        size={36}
        onClick={() => props.onPanel({ kind: "palette" })}
      />
      <Make {...props} />
    </header>
  );
}

const logos = ["github", "notion", "slack"].filter((id) => Object.hasOwn(appLogos, id));

function WideFoot(props: BarProps) {
  const device = useDevice();
  return (
    <footer className={`${styles.bar} ${styles.foot}`}>
      <Account {...props} above />
      <span className={styles.device}>{device}</span>
      <button
        type="button"
        className={`${styles.pill} ${styles.apps}`}
        disabled={!props.ready}
        onClick={() => props.onPanel({ kind: "apps" })}
      >
        连接应用
        {logos.map((id) => (
          <AppTile key={id} id={id} name="" size={20} />
        ))}
        <Icon name="plus" size={12} />
      </button>
    </footer>
  );
}
