import { kindIcons } from "../../../src/renderer/ui/entry/person-vault.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { Group, Row, when } from "../../../src/renderer/ui/kit/Settings.tsx";
import type { VaultItem } from "../../../src/shared/records.ts";
import styles from "./Settings.module.css";
import type { Editing } from "./Vault.tsx";

interface VaultItemsProps {
  items: readonly VaultItem[];
  onEdit(chosen: Editing): void;
  onRemove(item: VaultItem): void;
}

/** What is kept, by its names: nobody can read the values. */
export const VaultItems = ({ items, onEdit, onRemove }: VaultItemsProps) => (
  <Group>
    {items.map((item) => (
      <Row
        key={item.id}
        title={
          <span className={styles.named}>
            <Icon name={kindIcons[item.kind]} size={16} />
            {item.label}
          </span>
        }
        note={[item.site, item.hint, item.usedAt && `上次用 ${when(item.usedAt)}`]
          .filter(Boolean)
          .join(" · ")}
      >
        <Button size={36} onClick={() => onEdit({ kind: item.kind, item })}>
          改
        </Button>
        <Button size={36} tone="bare" onClick={() => onRemove(item)}>
          删除
        </Button>
      </Row>
    ))}
  </Group>
);
