import type { SidebarGroup } from "../../../src/renderer/app/chats/prefs.ts";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { NameField } from "../../../src/renderer/ui/sidebar/NameField.tsx";
import { useOps } from "../../store/store.ts";
import { Chevron } from "./Entry.tsx";
import { groupMenu, type OpenMenu } from "./menus.ts";
import styles from "./Sidebar.module.css";

interface GroupHeadProps {
  group: SidebarGroup;
  count: number;
  renaming: boolean;
  onRename(id?: string): void;
  openMenu: OpenMenu;
  /** Takes what is dropped on it. */
  target: object;
}

/** The name of a group of chats, which folds it. */
export function GroupHead({ group, count, renaming, onRename, openMenu, target }: GroupHeadProps) {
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
        // The second press of a double click, which renames, is none of its own.
        onClick={({ detail }) => detail < 2 && store.foldGroup(id)}
        onDoubleClick={() => {
          store.foldGroup(id);
          onRename(id);
        }}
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
