import { useCallback, useDeferredValue, useLayoutEffect, useMemo, useRef, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import type { Bot } from "../../app/model/bots.ts";
import { rosterOf } from "../../app/model/bots.ts";
import type { OnPanel } from "../../app/panel.ts";
import { useStore } from "../../app/store/store.ts";
import { choose } from "../entry/choose.ts";
import { RemoveEntry } from "../entry/RemoveEntry.tsx";
import { lies } from "../kit/layers.ts";
import { type MenuItem, type Point, PopMenu } from "../kit/Menu.tsx";
import { useNarrow } from "../kit/narrow.ts";
import { type Arrangement, arrange, beginningOf, withSlots } from "./arrange.ts";
import { Foot, NarrowFoot, NarrowTop, RailFoot, TopBar } from "./Bars.tsx";
import { ChoosePrimary } from "./ChoosePrimary.tsx";
import { Column } from "./Column.tsx";
import { EntriesSkeleton } from "./EntriesSkeleton.tsx";
import { capture, type Places, play } from "./flip.ts";
import { useDigits, useHold } from "./hold.ts";
import { List, type SectionActs } from "./List.tsx";
import { accountMenu, botMenu, sectionMenu } from "./menus.ts";
import { Rail } from "./Rail.tsx";
import styles from "./Sidebar.module.css";
import { listKeys } from "./walk.ts";

export interface SidebarProps {
  onPanel: OnPanel;
  /** The person opened an entry: the narrow layout leaves the list. */
  onOpen?(): void;
}

interface OpenMenu {
  label: string;
  at: Point;
  items: readonly MenuItem[];
  above?: boolean;
  /** The entry that it belongs to. */
  of?: string;
}

const noSlots: ReadonlyMap<string, number> = new Map();
const rowHeight = 56;

/** The left column of the main window: every Bot and room, as the person has arranged them. */
export function Sidebar({ onPanel, onOpen }: SidebarProps) {
  const narrow = useNarrow();
  const [{ bots, listed, compact }, store] = useStore((state) => ({
    bots: state.bots,
    listed: state.listed,
    compact: state.prefs.compact,
  }));
  const arrangement = useArrangement();
  /** The rows in sight stand there at once, the others a moment later. */
  const whole = useDeferredValue(true, false);
  const shown = useMemo(
    () => (whole ? arrangement : beginningOf(arrangement, Math.ceil(innerHeight / rowHeight))),
    [whole, arrangement],
  );
  const [menu, setMenu] = useState<OpenMenu>();
  const [naming, setNaming] = useState<string>();
  const [renaming, setRenaming] = useState<string>();
  const [removing, setRemoving] = useState<Bot>();
  const [swapping, setSwapping] = useState(false);
  const [problem, setProblem] = useState("");

  const list = useRef<HTMLDivElement>(null);
  const moving = useMoves(list, arrangement);

  const held = useHold();
  const order = useMemo(() => withSlots(arrangement), [arrangement]);
  const slots = useMemo(
    () => (held ? new Map(order.map((id, index) => [id, index + 1])) : noSlots),
    [held, order],
  );

  const opened = useRef(onOpen);
  useLayoutEffect(() => {
    opened.current = onOpen;
  });
  const open = useCallback(
    (id: string) => {
      setProblem("");
      choose(store, id);
      opened.current?.();
    },
    [store],
  );
  useDigits((digit) => {
    const id = order[digit - 1];
    if (id !== undefined && !lies("sheet", "question")) open(id);
  });

  const acts = useMemo((): SectionActs => {
    const attempt = (phrase: string, work: Promise<unknown>) => {
      setProblem("");
      work.catch((error) => setProblem(`${phrase}：${messageOf(error)}`));
    };
    const choices = {
      attempt,
      pin(id: string) {
        moving.current = capture(list.current, id);
        store.togglePin(id);
      },
      rename: setRenaming,
      nameGroup: setNaming,
      swap: () => setSwapping(true),
      remove: setRemoving,
    };
    return {
      open,
      menu(bot, form, at) {
        setProblem("");
        setMenu({ at, label: bot.name, items: botMenu(store, bot, form, choices), of: bot.id });
      },
      section: (id, at) => setMenu({ at, label: "分组", items: sectionMenu(store, id, () => setNaming(id)) }),
      renamed(bot, text = bot.name) {
        setRenaming(undefined);
        const name = text.trim();
        if (name === "" || name === bot.name) return;
        attempt("没改成", bot.room ? store.renameRoom(bot.id, name) : store.update(bot.id, { name }));
      },
      named(group, name) {
        setNaming(undefined);
        if (name !== undefined) store.renameGroup(group, name);
      },
    };
  }, [store, open, moving]);

  const onAccount = (button: DOMRect) =>
    setMenu({
      label: "账户和设置",
      at: { x: button.left, y: (narrow ? button.bottom : button.top) + (narrow ? 4 : -4) },
      items: accountMenu(store, onPanel),
      above: !narrow,
    });

  const roster = rosterOf(bots);
  const rail = compact && !narrow;
  const shared = { roster, arrangement: shown, slots, acts, busy: menu !== undefined, menuOf: menu?.of };
  const bars = { onPanel, onAccount };

  const content = (
    <nav className={styles.sidebar} aria-label="对话" data-narrow={narrow || undefined}>
      {rail ? (
        <div className={styles.strip} data-drag />
      ) : narrow ? (
        <NarrowTop {...bars} />
      ) : (
        <TopBar {...bars} />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons within */}
      <div className={styles.list} ref={list} onKeyDown={listKeys(store, arrangement)}>
        {rail ? (
          <Rail {...shared} />
        ) : (
          <List
            {...shared}
            store={store}
            narrow={narrow}
            renaming={renaming}
            naming={naming}
            onDrag={() => setMenu(undefined)}
          />
        )}
        {!listed && bots.length === 0 && <EntriesSkeleton rail={rail} />}
        {problem && (
          <p className={styles.problem} role="alert">
            {problem}
          </p>
        )}
      </div>
      {rail ? <RailFoot {...bars} /> : narrow ? <NarrowFoot {...bars} /> : <Foot {...bars} />}
    </nav>
  );

  return (
    <>
      {narrow ? content : <Column>{content}</Column>}
      {menu && (
        <PopMenu
          label={menu.label}
          at={menu.at}
          items={menu.items}
          side={menu.above ? "top" : "bottom"}
          onClose={() => setMenu(undefined)}
        />
      )}
      {removing && (
        <RemoveEntry bot={removing} onClose={() => setRemoving(undefined)} onProblem={setProblem} />
      )}
      {swapping && (
        <ChoosePrimary
          bots={bots.filter(({ id, room }) => !room && id !== store.snapshot().defaultId)}
          onClose={() => setSwapping(false)}
          onPick={store.setPrimary}
        />
      )}
    </>
  );
}

function useArrangement(): Arrangement {
  const [parts, store] = useStore(({ bots, defaultId, prefs }) => {
    const { pins, hidden, groups, order, looseAt } = prefs;
    return { bots, defaultId, pins, hidden, groups, order, looseAt };
  });
  return useMemo(() => arrange(parts.bots, parts.hidden, store), [parts, store]);
}

/** Lets entries glide when one was pinned or unpinned here; the answer takes where they stood before. */
function useMoves(list: { current: HTMLElement | null }, { pins }: Arrangement) {
  const before = useRef<Places>(undefined);
  const pinned = pins.join("|");
  // biome-ignore lint/correctness/useExhaustiveDependencies: it plays when the pins have changed
  useLayoutEffect(() => {
    const places = before.current;
    before.current = undefined;
    if (places) play(list.current, places);
  }, [pinned]);
  return before;
}
