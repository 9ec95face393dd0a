/*
 * Lists the backups and passes the chosen one to `onRestore`; nothing is restored from here. Until
 * there is a list, one row shows the error or a bar, and an empty list gets words of its own. The
 * backup of kind "latest" is marked as in use and has no button.
 */
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { type Backup, backupLabel, backupsKey, readBackups } from "../entry/backups.ts";
import { Button } from "../kit/Button.tsx";
import { Group, Row, when } from "../kit/Settings.tsx";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Pages.module.css";

/**
 * 1,572,864 bytes become "1.5 MB", while 10,000 bytes round to "0.0 MB". The list leaves the size
 * out when it isn't above 0.
 */
const megabytes = (size: number) => `${(size / 1024 / 1024).toFixed(1)} MB`;

/** What the cloud computer can be taken back to. */
export function Backups({ onRestore }: { onRestore(backup: Backup): void }) {
  const { host } = useOps();
  const { data: backups, error: problem } = useRemote(
    backupsKey,
    async () => readBackups(await host.session(backupsKey)),
    { persist: false },
  );

  return (
    <Group
      title="备份"
      id="backups"
      note="恢复会换掉所有 Bot 的对话、文件、技能和设置；连接的应用和设备列表不变。"
    >
      {!backups && <Row title={problem || <SkeletonBar width="44%" />} />}
      {backups?.length === 0 && <Row title="还没有备份" />}
      {backups?.map((backup) => (
        <Row
          key={backup.id}
          title={backupLabel(backup)}
          note={[when(backup.savedAt), backup.size > 0 && megabytes(backup.size)].filter(Boolean).join(" · ")}
        >
          {backup.kind === "latest" ? (
            <span className={styles.value}>正在用</span>
          ) : (
            <Button size={28} aria-description={backupLabel(backup)} onClick={() => onRestore(backup)}>
              恢复
            </Button>
          )}
        </Row>
      ))}
    </Group>
  );
}
