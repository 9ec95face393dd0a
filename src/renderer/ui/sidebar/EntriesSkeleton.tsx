import { classes } from "../kit/classes.ts";
import { SkeletonBar, shimmer } from "../kit/Skeleton.tsx";
import styles from "./EntriesSkeleton.module.css";

const widths = [
  ["46%", "70%"],
  ["34%", "58%"],
  ["52%", "64%"],
] as const;

/** Stands where the entries will, until the first listing. */
export function EntriesSkeleton({ rail }: { rail: boolean }) {
  return (
    <div role="status" aria-label="正在读取">
      {widths.map(([name, text]) => (
        <div key={name} className={styles.row}>
          <span className={classes(styles.face, shimmer)} />
          {!rail && (
            <span className={styles.words}>
              <SkeletonBar width={name} />
              <SkeletonBar width={text} height={8} />
            </span>
          )}
        </div>
      ))}
    </div>
  );
}
