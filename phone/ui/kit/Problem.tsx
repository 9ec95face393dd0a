import styles from "./entry.module.css";

/** Why something on the page did not work; nothing while all is well. */
export const Problem = ({ text }: { text: string }) =>
  text && (
    <p className={styles.problem} role="alert">
      {text}
    </p>
  );
