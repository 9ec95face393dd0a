import styles from "./Door.module.css";

export interface DoorProps {
  label: string;
  /** Makes what is behind the door, in the element that holds it, and answers what takes the focus there. */
  open(place: HTMLElement): HTMLElement | null;
}

/** Leads the keyboard to controls that are made when they are first wanted. */
export const Door = ({ label, open }: DoorProps) => (
  <button
    type="button"
    className={styles.door}
    aria-label={label}
    onFocus={({ currentTarget }) => open(currentTarget.parentElement!)?.focus()}
  />
);
