import { quotation, visible } from "../../../shared/visible.ts";
import type { Blueprint } from "../../app/store/ops.ts";
import { Exact } from "../cards/parts/Exact.tsx";
import { plainSchedule } from "./schedule.ts";
import styles from "./TemplateOffer.module.css";

interface RoutinesProps {
  routines: Blueprint["routines"];
  /** By routine: names its words among all that may be folded. */
  names: readonly string[];
}

/** What the new Bot will do by itself, and when, in the words of whoever made the template. */
export const Routines = ({ routines, names }: RoutinesProps) => (
  <ul className={styles.routines} aria-label="例行">
    {routines.map(({ name, message, schedule, enabled }, index) => (
      <li key={names[index]}>
        <p>
          <b>{quotation(name)}</b> {plainSchedule(schedule)}
          {!enabled && "（先停着）"}
        </p>
        <Exact card={names[index]!} text={visible(message)} />
      </li>
    ))}
  </ul>
);
