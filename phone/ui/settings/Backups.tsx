/*
 * Lists the saved states of the cloud computer and hands the chosen one to onRestore. Nothing is
 * restored here: Computer answers onRestore by opening a question, and the restore starts from
 * there.
 */
import { type Backup, backupsKey, readBackups } from "../../../src/renderer/ui/entry/backups.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Group, Row, when } from "../../../src/renderer/ui/kit/Settings.tsx";
import { backupName } from "./backup-name.ts";
import { useCloudList } from "./cloud-list.ts";
import styles from "./Settings.module.css";

/**
 * Counts in units of 1024 × 1024 bytes, so 5242880 gives "5.0 MB".
 */
const megabytes = (size: number) => `${(size / 1024 / 1024).toFixed(1)} MB`;

/** What the Bots' computer can be taken back to. */
export function Backups({ onRestore }: { onRestore(backup: Backup): void }) {
  // The entry of kind "latest" is the state in use, so it gets a label where the others get a
  // button. A size of 0 is left out of the note, dot included.
  const { entries, instead } = useCloudList(backupsKey, readBackups);
  return (
    <Group
      title="回到以前的样子"
      id="backups"
      note="换掉的是所有 Bot 的全部状态：对话、文件、技能、设置。连接的应用令牌和这里的设备列表不跟着回去。"
    >
      {entries.length === 0 && <Row title={instead("还没有备份，或者云端还不支持")} />}
      {entries.map((backup) => (
        <Row
          key={backup.id}
          title={backupName(backup)}
          note={[when(backup.savedAt), backup.size > 0 && megabytes(backup.size)].filter(Boolean).join(" · ")}
        >
          {backup.kind === "latest" ? (
            <span className={styles.value}>正在用</span>
          ) : (
            <Button size={36} onClick={() => onRestore(backup)}>
              回到这时
            </Button>
          )}
        </Row>
      ))}
    </Group>
  );
}
