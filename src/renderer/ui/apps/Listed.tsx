import type { ReactNode } from "react";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Apps.module.css";

interface SectionProps {
  title: ReactNode;
  onAll?(): void;
  children: ReactNode;
}

/** Some of what can be connected, under one title. */
export const Section = ({ title, onAll, children }: SectionProps) => (
  <section className={styles.section}>
    <h2>
      {title}
      {onAll && (
        <button type="button" className={styles.all} onClick={onAll}>
          查看全部
        </button>
      )}
    </h2>
    <div className={styles.entries}>{children}</div>
  </section>
);

interface WordsProps {
  name: string;
  note?: string;
  /** Why what was pressed there has not come about. */
  problem?: string;
}

/** What it is called, and what there is to know of it. */
export const Words = ({ name, note, problem }: WordsProps) => (
  <span className={styles.words}>
    <b>{name}</b>
    {problem ? (
      <span data-tone="error" role="alert">
        {problem}
      </span>
    ) : (
      <span title={note}>{note}</span>
    )}
  </span>
);

interface StateProps {
  on?: boolean;
  off?: boolean;
  wrong?: boolean;
  children: string;
}

/** Whether it is connected, or what a press will do. */
export const State = ({ on, off, wrong, children }: StateProps) => (
  <span
    className={styles.state}
    data-on={on || undefined}
    data-off={off || undefined}
    data-wrong={wrong || undefined}
  >
    {on && <Icon name="check" size={13} />}
    {children}
  </span>
);
