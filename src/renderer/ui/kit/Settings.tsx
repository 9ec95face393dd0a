import type { ReactNode } from "react";
import { Owners } from "./owners.tsx";
import styles from "./Settings.module.css";
import { SkeletonBar } from "./Skeleton.tsx";

export { Select as Choice } from "./Select.tsx";
export { Switch } from "./Switch.tsx";
export { ago, when } from "./times.ts";

interface GroupProps {
  title?: string;
  note?: ReactNode;
  /** The section that settings links lead to. */
  id?: string;
  /** Only the owner of the Bots changes what stands here. */
  owners?: boolean;
  /** The rows. */
  children: ReactNode;
}

/** A titled card of rows on a settings page. */
export function Group({ title, note, id, owners, children }: GroupProps) {
  return (
    <section className={styles.group} data-section={id}>
      {title && <h3 className={styles.heading}>{title}</h3>}
      <div className={styles.card}>{owners ? <Owners>{children}</Owners> : children}</div>
      {note && <p className={styles.below}>{note}</p>}
    </section>
  );
}

interface RowProps {
  title: ReactNode;
  note?: ReactNode;
  tone?: "danger" | "warning";
  /** The control at the end. */
  children?: ReactNode;
}

export function Row({ title, note, tone, children }: RowProps) {
  return (
    <div className={styles.row} data-tone={tone}>
      <div className={styles.words}>
        <div className={styles.title}>{title}</div>
        {note && <div className={styles.note}>{note}</div>}
      </div>
      {children && <div className={styles.end}>{children}</div>}
    </div>
  );
}

interface LoadingGroupProps {
  title?: string;
  rows?: number;
}

const widths = ["38%", "52%", "30%", "46%"];

export function LoadingGroup({ title, rows = 3 }: LoadingGroupProps) {
  return (
    <Group title={title}>
      {Array.from({ length: rows }, (_, row) => (
        <Row key={row} title={<SkeletonBar width={widths[row % 4]!} />}>
          <SkeletonBar width={56} />
        </Row>
      ))}
    </Group>
  );
}
