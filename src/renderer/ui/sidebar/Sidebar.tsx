import { useDeferredValue, useMemo, useRef } from "react";
import { rosterOf } from "../../app/model/bots.ts";
import type { OnPanel } from "../../app/panel.ts";
import { useStore } from "../../app/store/store.ts";
import { lies } from "../kit/layers.ts";
import { useNarrow } from "../kit/narrow.ts";
import { Banner } from "../message/Banner.tsx";
import { useActs } from "./acts.ts";
import { beginningOf, withSlots } from "./arrange.ts";
import { useArrangement } from "./arrangement.ts";
import { Foot, NarrowFoot, NarrowTop, RailFoot, TopBar } from "./Bars.tsx";
import { Column } from "./Column.tsx";
import { EntriesSkeleton } from "./EntriesSkeleton.tsx";
import { useDigits, useHold } from "./hold.ts";
import { List } from "./List.tsx";
import { accountMenu } from "./menus.ts";
import { useMoves } from "./moves.ts";
import { OverSidebar } from "./OverSidebar.tsx";
import { Rail } from "./Rail.tsx";
import styles from "./Sidebar.module.css";
import { listKeys } from "./walk.ts";

interface SidebarProps {
  onPanel: OnPanel;
  /** The person opened an entry: the narrow layout leaves the list. */
  onOpen?(): void;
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
  const list = useRef<HTMLDivElement>(null);
  const { acts, begun, begin, problem } = useActs(list, useMoves(list, arrangement), onOpen);
  const { menu, naming, renaming } = begun;

  const held = useHold();
  const order = useMemo(() => withSlots(arrangement), [arrangement]);
  const slots = useMemo(
    () => (held ? new Map(order.map((id, index) => [id, index + 1])) : noSlots),
    [held, order],
  );

  useDigits((digit) => {
    const id = order[digit - 1];
    if (id !== undefined && !lies("sheet", "question")) acts.open(id);
  });

  const onAccount = (button: DOMRect) =>
    begin({
      menu: {
        label: "账户和设置",
        at: { x: button.left, y: (narrow ? button.bottom : button.top) + (narrow ? 4 : -4) },
        items: accountMenu(store, onPanel),
        above: !narrow,
      },
    });

  const roster = rosterOf(bots);
  /** Another width takes away no field in which a name is being written. */
  const rail = compact && !narrow && (renaming ?? naming) === undefined;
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
      {/* The chat, which tells it otherwise, is out of sight. */}
      {narrow && <Banner />}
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
            onDrag={() => begin({ menu: undefined })}
          />
        )}
        {!listed && bots.length === 0 && <EntriesSkeleton rail={rail} />}
        {!rail &&
          bots.length > 0 &&
          order.length === 0 &&
          !arrangement.sections.some(({ group }) => group) && (
            <p className={styles.empty}>都从侧边栏隐藏了。搜索名字打开哪个，哪个就会回来。</p>
          )}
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
      <Column compact={rail} narrow={narrow}>
        {content}
      </Column>
      <OverSidebar begun={begun} begin={begin} />
    </>
  );
}
