import { DndContext, DragOverlay, defaultDropAnimationSideEffects } from "@dnd-kit/core";
import { rectSortingStrategy, SortableContext, verticalListSortingStrategy } from "@dnd-kit/sortable";
import { type ReactNode, useMemo } from "react";
import { createPortal } from "react-dom";
import type { Bot, Roster } from "../../app/model/bots.ts";
import type { Store } from "../../app/store/ops.ts";
import { Avatar } from "../kit/Avatar.tsx";
import type { Point } from "../kit/Menu.tsx";
import type { Arrangement, Section } from "./arrange.ts";
import { entryKey, zoneOf } from "./drag.ts";
import { useDragging } from "./dragging.ts";
import { type Acts, Row, Tile } from "./Entry.tsx";
import { GroupHead, LooseHead } from "./Heads.tsx";
import styles from "./List.module.css";
import { Ghost, Sortable, Zone } from "./Sortable.tsx";

export interface SectionActs extends Acts {
  section(id: string, at: Point): void;
  /** Ends the change of a group's name. */
  named(group: string, name?: string): void;
}

interface ListProps {
  store: Store;
  roster: Roster;
  arrangement: Arrangement;
  /** Entry ids to the digits that are shown now. */
  slots: ReadonlyMap<string, number>;
  acts: SectionActs;
  narrow: boolean;
  /** The entry or the group whose name is being changed. */
  renaming?: string;
  naming?: string;
  /** A menu is open. */
  busy: boolean;
  /** The entry whose menu that is. */
  menuOf?: string;
  onDrag(): void;
}

/** All sections with what stands in them; entries are dragged from one place to another. */
export function List(props: ListProps) {
  const { store, roster, arrangement, slots, acts, renaming, busy, menuOf, onDrag } = props;
  const { drag, handlers } = useDragging(store, arrangement, onDrag);
  const pins = drag?.staging ?? arrangement.pins;
  const tiles = useMemo(() => pins.flatMap((id) => roster.get(id) ?? []), [pins, roster]);
  const dragged = drag && roster.get(drag.id);
  const lifted = drag?.staging && drag.id;

  return (
    <DndContext {...handlers} accessibility={silent}>
      {(tiles.length > 0 || drag) && (
        <Zone
          id="pins"
          lit={drag?.over === "pins"}
          steady={drag !== undefined}
          className={styles.pins}
          aria-label="置顶"
        >
          <Sorted items={tiles} grid>
            {tiles.map((bot) => (
              <Sortable key={bot.id} id={bot.id} zone="pins" disabled={renaming === bot.id}>
                <Tile
                  bot={bot}
                  acts={acts}
                  slot={slots.get(bot.id)}
                  renaming={renaming === bot.id}
                  menuOpen={menuOf === bot.id}
                  still={busy || drag !== undefined}
                />
              </Sortable>
            ))}
          </Sorted>
          {tiles.length === 0 && <p className={styles.note}>拖到这里置顶</p>}
        </Zone>
      )}
      {arrangement.sections.map((section) => {
        const { id, group, members } = section;
        if (!group && members.length === 0 && !drag) return null;
        const pinned = drag !== undefined && arrangement.pins.includes(drag.id);
        return (
          <Zone
            key={id}
            id={zoneOf(id)}
            lit={drag?.over === zoneOf(id)}
            className={styles.section}
            aria-label={group ? group.name : "未分组"}
          >
            <Head {...props} section={section} />
            {!group?.folded && <Rows {...props} section={section} lifted={lifted} />}
            {!group && members.length === 0 && (
              <p className={styles.note}>{pinned ? "拖到这里取消置顶" : "拖到这里移出分组"}</p>
            )}
            {group && !group.folded && members.length === 0 && <p className={styles.none}>把 Bot 拖到这里</p>}
          </Zone>
        );
      })}
      {createPortal(
        <DragOverlay
          dropAnimation={still() ? null : settle}
          modifiers={drag?.carry}
          className={styles.overlay}
        >
          {dragged && <Carried bot={dragged} />}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  );
}

function Head({ section, arrangement, acts, naming }: ListProps & { section: Section }) {
  const { id, group, members } = section;
  if (group) return <GroupHead group={group} members={members} naming={naming === id} acts={acts} />;
  // Without groups there is nothing to tell these apart from.
  if (members.length === 0 || arrangement.sections.length === 1) return null;
  return <LooseHead acts={acts} />;
}

interface RowsProps extends ListProps {
  section: Section;
  /** The entry that is tried out among the pins. */
  lifted?: string;
}

function Rows({ section, lifted, acts, slots, renaming, menuOf, narrow }: RowsProps) {
  const { id, members } = section;
  const items = useMemo(() => members.filter((bot) => bot.id !== lifted), [members, lifted]);
  return (
    <Sorted items={items}>
      {members.map((bot) => {
        const row = (
          <Row
            bot={bot}
            acts={acts}
            slot={slots.get(bot.id)}
            renaming={renaming === bot.id}
            menuOpen={menuOf === bot.id}
            narrow={narrow}
          />
        );
        if (bot.id === lifted) return <Ghost key={`ghost ${bot.id}`}>{row}</Ghost>;
        return (
          <Sortable key={bot.id} id={bot.id} zone={zoneOf(id)} disabled={renaming === bot.id}>
            {row}
          </Sortable>
        );
      })}
    </Sorted>
  );
}

function Sorted({ items, grid, children }: { items: readonly Bot[]; grid?: boolean; children: ReactNode }) {
  const keys = useMemo(() => items.map(({ id }) => entryKey(id)), [items]);
  return (
    <SortableContext items={keys} strategy={grid ? rectSortingStrategy : verticalListSortingStrategy}>
      {children}
    </SortableContext>
  );
}

/** What the pointer carries. */
const Carried = ({ bot }: { bot: Bot }): ReactNode => (
  <div className={styles.carried}>
    <Avatar look={bot.look} size={55} />
    <span>{bot.name}</span>
  </div>
);

const settle = {
  duration: 180,
  easing: "cubic-bezier(0.2, 0, 0, 1)",
  sideEffects: defaultDropAnimationSideEffects({ styles: { active: { opacity: "0.45" } } }),
};

const still = (): boolean => matchMedia("(prefers-reduced-motion: reduce)").matches;

/** Entries move by keys without the drag kit: see the sidebar. */
const silent = {
  restoreFocus: false,
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
  screenReaderInstructions: { draggable: "" },
};
