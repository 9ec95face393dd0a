import styles from "./FileName.module.css";

/** So much of its end tells files apart: "第三季度报表（最终版 2）.xlsx". */
const endLength = 10;

/** The name of a file; one that is too long for its place is cut in the middle. */
export function FileName({ name }: { name: string }) {
  const letters = Array.from(name);
  if (letters.length <= 2 * endLength) return <span className={styles.name}>{name}</span>;
  return (
    <span className={styles.parts} role="img" aria-label={name} data-copy={name}>
      <span className={styles.name}>{letters.slice(0, -endLength).join("")}</span>
      <span className={styles.end}>{letters.slice(-endLength).join("")}</span>
    </span>
  );
}
