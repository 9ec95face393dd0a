import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Loading.module.css";

const bubbles = [
  { width: "38%", height: 42 },
  { width: "62%", height: 108 },
  { width: "26%", height: 42 },
  { width: "54%", height: 64 },
];

/** Stands for a chat that is still being read, if that takes a moment. */
export function Loading() {
  return (
    <div className={styles.loading} role="status" aria-label="正在读取对话">
      {bubbles.map((bubble) => (
        <SkeletonBar key={bubble.width} {...bubble} className={styles.bubble} />
      ))}
    </div>
  );
}
