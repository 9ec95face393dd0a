import { outside } from "../../kit/outside.ts";
import styles from "./Cover.module.css";

interface CoverProps {
  label: string;
  /** Where it leads outside; nothing covers what leads nowhere. */
  url?: string;
  onClick?(): void;
}

/**
 * Makes a whole row or tile lead somewhere while it holds buttons of its own. It lies over the words; what is to be
 * pressed by itself stands above it.
 */
export const Cover = ({ label, url, onClick }: CoverProps) =>
  onClick ? (
    <button type="button" className={styles.cover} aria-label={label} onClick={onClick} />
  ) : (
    url && (
      <a className={styles.cover} {...outside(url)}>
        {label}
      </a>
    )
  );
