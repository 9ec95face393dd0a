import type { MouseEvent } from "react";
import type { Bot } from "../../app/model/bots.ts";
import type { SidebarGroup } from "../../app/store/state.ts";
import { useOps } from "../../app/store/store.ts";
import { classes } from "../kit/classes.ts";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Heads.module.css";
import type { SectionActs } from "./List.tsx";
import { Badge } from "./Marks.tsx";
import { NameField } from "./NameField.tsx";
import { useFolded } from "./signs.ts";

const atPointer = (acts: SectionActs, section: string) => (event: MouseEvent) => {
  event.preventDefault();
  acts.section(section, { x: event.clientX, y: event.clientY });
};

export const LooseHead = ({ acts }: { acts: SectionActs }) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the menu is a second way
  <header className={styles.head} data-flip="head:loose" onContextMenu={atPointer(acts, "loose")}>
    <span className={styles.name}>未分组</span>
  </header>
);

interface GroupHeadProps {
  group: SidebarGroup;
  /** The entries that the group shows. */
  members: readonly Bot[];
  naming: boolean;
  acts: SectionActs;
}

export function GroupHead({ group: { id, name, folded = false }, members, naming, acts }: GroupHeadProps) {
  const store = useOps();
  if (naming) {
    return (
      <header className={classes(styles.head, styles.naming)} data-flip={`head:${id}`}>
        <NameField
          id={id}
          name={name}
          maxLength={24}
          label="分组名字"
          onDone={(text) => acts.named(id, text)}
        />
      </header>
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button at its end opens the same menu
    <header className={styles.head} data-flip={`head:${id}`} onContextMenu={atPointer(acts, id)}>
      <button
        type="button"
        className={styles.fold}
        aria-expanded={!folded}
        onClick={() => store.foldGroup(id)}
      >
        <span className={styles.name}>{name}</span>
        {folded && members.length > 0 && <span className={styles.count}>{members.length}</span>}
        <Icon name="down" size={12} />
        {folded && <Within members={members} />}
      </button>
      <button
        type="button"
        className={styles.more}
        aria-label={`${name} 的更多操作`}
        aria-haspopup="menu"
        onClick={(event) => {
          const { left, bottom } = event.currentTarget.getBoundingClientRect();
          acts.section(id, { x: left, y: bottom });
        }}
      >
        <Icon name="more" size={14} />
      </button>
    </header>
  );
}

/** That something within the folded group is new, or waits. */
function Within({ members }: Pick<GroupHeadProps, "members">) {
  const { waits, unread, stuck } = useFolded(members);
  return (
    <span className={styles.signs}>
      <Badge waits={false} unread={unread} />
      <Badge waits={waits} stuck={stuck} unread={0} />
    </span>
  );
}
