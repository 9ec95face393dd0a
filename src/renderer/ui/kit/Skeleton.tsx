import { classes } from "./classes.ts";
import styles from "./Skeleton.module.css";

interface SkeletonBarProps {
  /** Pixels, or a share such as "58%". */
  width: number | string;
  height?: number;
  className?: string;
}

/** One bar of what is still being read. */
export function SkeletonBar({ width, height = 10, className }: SkeletonBarProps) {
  return (
    <span
      className={classes(styles.bar, styles.shimmer, className)}
      style={{ width, height }}
      aria-hidden="true"
    />
  );
}

interface SkeletonRowsProps {
  count?: number;
  icon?: boolean;
  lines?: 1 | 2;
  label?: string;
}

const widths = ["58%", "44%", "66%", "50%", "40%"];

/** What stands where rows are still being read. */
export function SkeletonRows({ count = 2, icon = true, lines = 2, label = "正在读取" }: SkeletonRowsProps) {
  return (
    <div className={styles.rows} role="status" aria-label={label}>
      {Array.from({ length: count }, (_, row) => (
        <div key={row} className={styles.row} aria-hidden="true">
          {icon && <span className={classes(styles.square, styles.shimmer)} />}
          <span className={styles.lines}>
            <SkeletonBar width={widths[row % 5]!} />
            {lines === 2 && <SkeletonBar width={widths[(row + 2) % 5]!} height={8} />}
          </span>
        </div>
      ))}
    </div>
  );
}

/** The moving light of every placeholder shape. */
export const shimmer = styles.shimmer;
