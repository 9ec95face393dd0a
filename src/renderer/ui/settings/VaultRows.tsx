/*
 * Draws one row for each vault entry: its icon and label as the title, then a note, then a button
 * to edit and one to delete. It holds no state; a click hands the entry back to the parent. The
 * note joins site, hint and last use with dots and leaves out the ones that are empty.
 */
import { memo } from "react";
import type { VaultKind } from "../../../shared/records.ts";
import { kindIcons, type VaultEntry } from "../entry/person-vault.ts";
import { Button } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { Row, when } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";

/**
 * The memo compares these props by identity, so a parent that makes a new array or new callbacks
 * on each render has the rows drawn again.
 */
interface VaultRowsProps {
  entries: readonly VaultEntry[];
  onEdit(chosen: { kind: VaultKind; entry: VaultEntry }): void;
  onDelete(entry: VaultEntry): void;
}

/** The entries of the vault; drawn again only when they are others. */
export const VaultRows = memo(({ entries, onEdit, onDelete }: VaultRowsProps) =>
  entries.map((entry) => (
    <Row
      key={entry.id}
      title={
        <span className={styles.named}>
          <Icon name={kindIcons[entry.kind]} size={15} />
          {entry.label}
        </span>
      }
      note={[entry.site, entry.hint, entry.usedAt && `上次用 ${when(entry.usedAt)}`]
        .filter(Boolean)
        .join(" · ")}
    >
      <Button size={28} aria-description={entry.label} onClick={() => onEdit({ kind: entry.kind, entry })}>
        编辑
      </Button>
      <Button size={28} tone="bare" aria-description={entry.label} onClick={() => onDelete(entry)}>
        删除
      </Button>
    </Row>
  )),
);
