import type { Roster } from "../../app/model/bots.ts";
import type { Arrangement } from "./arrange.ts";
import { type Acts, type PeekedProps, RailItem } from "./Entry.tsx";
import styles from "./Rail.module.css";
import { useSigns } from "./signs.ts";

interface RailProps {
  roster: Roster;
  arrangement: Arrangement;
  slots: ReadonlyMap<string, number>;
  acts: Acts;
  /** A menu is open. */
  busy: boolean;
  /** The entry whose menu that is. */
  menuOf?: string;
}

/** The faces alone, the ungrouped ones last. */
export function Rail({ roster, arrangement: { pins, sections }, slots, acts, busy, menuOf }: RailProps) {
  const groups = sections.filter(({ group }) => group);
  const loose = sections.filter(({ group }) => !group);
  const parts = [
    { id: "pins", members: pins.flatMap((id) => roster.get(id) ?? []) },
    ...groups,
    ...loose,
  ].filter(({ members }) => members.length > 0);
  return parts.map(({ id, members, ...section }) => {
    const Item = "group" in section && section.group?.folded ? Folded : RailItem;
    return (
      <div key={id} className={styles.section}>
        {members.map((bot) => (
          <Item
            key={bot.id}
            bot={bot}
            acts={acts}
            slot={slots.get(bot.id)}
            menuOpen={menuOf === bot.id}
            still={busy}
          />
        ))}
      </div>
    );
  });
}

/** Of a folded group only those come out that have something to tell. */
function Folded(props: PeekedProps) {
  const { current, waits, unread, stuck } = useSigns(props.bot.id);
  return current || waits || unread > 0 || stuck ? <RailItem {...props} /> : null;
}
