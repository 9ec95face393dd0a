import type { TrailEntry } from "../../../shared/records.ts";
import { trailText } from "./approvals.ts";
import styles from "./TrailLine.module.css";

/** More commands in a row are told together, for nobody was asked about any. */
const mostAlone = 2;

const isRun = ({ command, outcome }: TrailEntry) => command === "shell.run" && outcome === "auto";

/** What was done, with commands that ran unasked one after the other as one. */
function told(trails: readonly TrailEntry[]): TrailEntry[][] {
  const groups: TrailEntry[][] = [];
  for (const entry of trails) {
    const last = groups.at(-1);
    if (last && isRun(last[0]!) && isRun(entry)) last.push(entry);
    else groups.push([entry]);
  }
  return groups.flatMap((group) => (group.length > mostAlone ? [group] : group.map((entry) => [entry])));
}

/** All that was allowed or refused after one line of a chat. */
export const Trails = ({ trails }: { trails: readonly TrailEntry[] }) =>
  told(trails).map((group) => {
    const [{ id, at }] = group as [TrailEntry];
    const lines = group.map(({ id, at, outcome, title }) => (
      <TrailLine key={`${at} ${id}`} outcome={outcome} title={title} />
    ));
    if (group.length === 1) return lines;
    return (
      <details key={`${at} ${id}`} className={styles.group}>
        <summary>{trailText("auto", `运行了 ${group.length} 条命令`)}</summary>
        {lines}
      </details>
    );
  });

/** One thing that was allowed or refused, between the lines of a chat. */
const TrailLine = ({ outcome, title }: Pick<TrailEntry, "outcome" | "title">) => (
  <p className={styles.trail}>{trailText(outcome, title)}</p>
);
