import styles from "./Pages.module.css";

/** How much of a whole is used, full from 100 on. */
export const Meter = ({ percent }: { percent: number }) => (
  <span className={styles.meter} data-full={percent >= 90 || undefined} aria-hidden="true">
    <i style={{ width: `${Math.min(100, Math.max(0, percent))}%` }} />
  </span>
);
