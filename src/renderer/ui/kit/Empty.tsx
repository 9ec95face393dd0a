import type { ReactNode } from "react";
import styles from "./Empty.module.css";
import { Icon, type IconName } from "./Icon.tsx";

interface EmptyProps {
  icon?: IconName;
  title: string;
  note?: ReactNode;
  /** What to do about it, usually one button. */
  children?: ReactNode;
}

/** What stands where there is nothing yet, nothing found, or nothing to be had. */
export function Empty({ icon, title, note, children }: EmptyProps) {
  return (
    <div className={styles.empty}>
      {icon && <Icon name={icon} size={28} stroke={1} />}
      <p className={styles.title}>{title}</p>
      {note && <p className={styles.note}>{note}</p>}
      {children && <div className={styles.action}>{children}</div>}
    </div>
  );
}
