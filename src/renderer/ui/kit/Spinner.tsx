import styles from "./Spinner.module.css";

/** Turns beside the words of what one waits for. */
export const Spinner = () => <i className={styles.spinner} aria-hidden="true" />;
