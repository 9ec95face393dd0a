import type { SidebarGroup } from "../../../src/renderer/app/chats/prefs.ts";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Badge } from "../../../src/renderer/ui/sidebar/Marks.tsx";
import { NameField } from "../../../src/renderer/ui/sidebar/NameField.tsx";
import { useOps, useStore } from "../../store/store.ts";
import { Chevron } from "./Entry.tsx";
import { groupMenu, type OpenMenu } from "./menus.ts";
import styles from "./Sidebar.module.css";
import { signsOf, tellingIn } from "./telling.ts";

interface GroupHeadProps {
  group: SidebarGroup;
  /** The chats that the group shows. */
  members: readonly Bot[];
  renaming: boolean;
  onRename(id?: string): void;
  openMenu: OpenMenu;
  /** Takes what is dropped on it. */
  target: object;
}

/** The name of a group of chats, which folds it. */
export function GroupHead({ group, members, renaming, onRename, openMenu, target }: GroupHeadProps) {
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
        <NameField id={id} name={name} maxLength={24} label="分组名字" onDone={done} />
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
        // The second press of a double click, which renames, is none of its own.
        onClick={({ detail }) => detail < 2 && store.foldGroup(id)}
        onDoubleClick={() => {
          store.foldGroup(id);
          onRename(id);
        }}
      >
        <span className={styles.cut}>{name}</span>
        {folded && members.length > 0 && members.length}
        <Chevron open={!folded} />
        {folded && <Within members={members} />}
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

/** What the chats of a folded group have to tell. */
function Within({ members }: Pick<GroupHeadProps, "members">) {
  const [signs] = useStore((state, store) => {
    const all = members.map(({ id }) => signsOf(tellingIn(state, store, id)));
    return {
      waits: all.some(({ waits }) => waits),
      unread: all.reduce((sum, one) => sum + one.unread, 0),
      stuck: all.find(({ stuck }) => stuck)?.stuck,
    };
  });
  return <Badge {...signs} />;
}
