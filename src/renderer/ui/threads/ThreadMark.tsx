import { stateWords, type ThreadState } from "./rules.ts";
import styles from "./ThreadMark.module.css";

/** How far a thread is, with a beat while it runs. */
export const ThreadMark = ({ state }: { state: ThreadState }) => (
  <span className={styles.mark} data-state={state}>
    {state === "running" && <i />}
    {stateWords[state]}
  </span>
);
