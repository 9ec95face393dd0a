import type { ReactNode } from "react";
import { Icon, type IconName } from "../../../src/renderer/ui/kit/Icon.tsx";
import styles from "./LinkRow.module.css";

interface LinkRowProps {
  icon?: IconName;
  /** Drawn in place of an icon. */
  face?: ReactNode;
  title: ReactNode;
  note?: ReactNode;
  /** What stands there now, at the end. */
  value?: ReactNode;
  danger?: boolean;
  /** It does something here, and leads nowhere. */
  stays?: boolean;
  /** Without it the row only tells, and shows no chevron. */
  onClick?(): void;
}

/** A row of a `Group` that leads somewhere, as high as a thumb needs it. */
export function LinkRow({ icon, face, title, note, value, danger, stays = danger, onClick }: LinkRowProps) {
  return (
    <button
      type="button"
      className={styles.row}
      data-danger={danger || undefined}
      disabled={!onClick}
      onClick={onClick}
    >
      {face ?? (icon && <Icon name={icon} size={20} />)}
      <span className={styles.words}>
        <span className={styles.title}>{title}</span>
        {note && <span className={styles.note}>{note}</span>}
      </span>
      {value !== undefined && <span className={styles.value}>{value}</span>}
      {onClick && !stays && (
        <span className={styles.chevron}>
          <Icon name="chevron" size={14} />
        </span>
      )}
    </button>
  );
}
