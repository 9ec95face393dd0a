import type { ReactNode } from "react";
import styles from "./Panel.module.css";

interface SectionProps {
  title: ReactNode;
  children: ReactNode;
}

/** One titled box of the details beside a chat. */
export const Section = ({ title, children }: SectionProps) => (
  <section className={styles.section}>
    <h3>{title}</h3>
    <div className={styles.box}>{children}</div>
  </section>
);

/** Why something did not come about. */
export const Problem = ({ text }: { text: string }) =>
  text && (
    <p className={styles.problem} role="alert">
      {text}
    </p>
  );
