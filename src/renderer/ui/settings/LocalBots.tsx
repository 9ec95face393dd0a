/*
 * Shows whether the Bots on this Mac are running and offers a restart, a keep-awake switch and a
 * way to their data folder. It holds no status itself: the host's answer to an action goes up
 * through onStatus and comes back as a prop. The busy state is the parent's too, by way of acting,
 * so a restart is also blocked while something else sharing it is under way.
 */
import type { HostAction, PlaceStatus } from "../../../shared/records.ts";
import type { CloudStatus } from "../../app/cloud-computer.ts";
import { useOps } from "../../app/store/store.ts";
import type { Acting } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { SwitchRow } from "./rows.tsx";

interface LocalBotsProps {
  /**
   * Undefined means not known yet: the text is then "…", there's no warning, and the keep-awake
   * switch is disabled. Once known, a step is shown in preference to the running state and also
   * holds back the warning.
   */
  status?: PlaceStatus;
  cloud: CloudStatus;
  acting: Acting;
  onStatus(status: PlaceStatus): void;
}

/** The Bots that run on this Mac, and what keeps them running. */
export function LocalBots({ status, cloud, acting: { busy, act }, onStatus }: LocalBotsProps) {
  const { host } = useOps();
  const onHost = async (action: HostAction) => onStatus(await host.hostAction(action));
  return (
    <Group title="这台 Mac 上的 Bot" id="computer">
      <Row
        title="现在"
        note={cloud.vezuzido && `Bot 引擎 ${cloud.vezuzido}`}
        tone={status && !status.running && !status.step ? "warning" : undefined}
      >
        <span className={styles.value}>
          {status ? (status.step ?? (status.running ? "运行中" : "没在运行")) : "…"}
        </span>
        <Button size={28} disabled={busy !== ""} onClick={() => void act("restart", () => onHost("restart"))}>
          {busy === "restart" ? "正在重启…" : "重启"}
        </Button>
      </Row>
      <SwitchRow
        title="保持唤醒"
        note="Bot 在后台干活时不让 Mac 自己睡着。合上屏幕还是会睡。"
        value={status?.awake === true}
        disabled={!status}
        onChange={(on) => onHost(on ? "awake" : "sleep")}
      />
      <Row title="数据" note="对话、文件、技能和设置都在这台 Mac 上，不备份到云端，跟着时间机器一起备份。">
        <Button size={28} onClick={() => void act("reveal", () => onHost("reveal"))}>
          在访达中显示
        </Button>
      </Row>
    </Group>
  );
}
