import styles from "./LazyToolbar.module.css";

interface LazyToolbarProps {
  label: string;
  /** Makes what is behind the door, in the element that holds it, and answers what takes the focus there. */
  open(place: HTMLElement): HTMLElement | null;
}

/** Leads the keyboard to controls that are made when they are first wanted. */
export const LazyToolbar = ({ label, open }: LazyToolbarProps) => (
  <button
    type="button"
    className={styles.door}
    aria-label={label}
    onFocus={({ currentTarget }) => open(currentTarget.parentElement!)?.focus()}
  />
);
