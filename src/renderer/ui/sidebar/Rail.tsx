import type { Roster } from "../../app/model/bots.ts";
import type { Arrangement } from "./arrange.ts";
import { type Acts, RailItem } from "./Entry.tsx";
import styles from "./Rail.module.css";

export interface RailProps {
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
  const groups = sections.filter(({ group }) => group && !group.folded);
  const loose = sections.filter(({ group }) => !group);
  const parts = [
    { id: "pins", members: pins.flatMap((id) => roster.get(id) ?? []) },
    ...groups,
    ...loose,
  ].filter(({ members }) => members.length > 0);
  return parts.map(({ id, members }) => (
    <div key={id} className={styles.section}>
      {members.map((bot) => (
        <RailItem
          key={bot.id}
          bot={bot}
          acts={acts}
          slot={slots.get(bot.id)}
          menuOpen={menuOf === bot.id}
          still={busy}
        />
      ))}
    </div>
  ));
}
