/*
 * Shows how the cloud computer is and offers a restart and a reset, which members don't get to
 * see. The restart runs at once through the `act` that was passed in, while the reset only calls
 * `onReset` and leaves the asking to the caller.
 */
import type { CloudStatus } from "../../app/cloud-computer.ts";
import type { Acting } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import { Group, Row } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";

/**
 * Typed by the state itself, so a state added to `CloudStatus` doesn't compile until it has words
 * here.
 */
const cloudText: Record<CloudStatus["state"], string> = {
  running: "醒着",
  asleep: "在休息，发消息就会叫醒",
  preparing: "正在醒来…",
  unknown: "看不到状态",
};

interface CloudComputerProps {
  cloud: CloudStatus;
  /**
   * Belongs to the page: work begun elsewhere with it disables the restart button here too.
   */
  acting: Acting;
  /** Brings it up to date. */
  onRestart(): Promise<void>;
  onReset(): void;
}

/** The cloud computer on which the Bots run: how it is, updating it and starting it anew. */
export function CloudComputer({
  cloud,
  acting: { busy, act, tell },
  onRestart,
  onReset,
}: CloudComputerProps) {
  const guest = useMember();
  // Needs both versions: without `latest` nothing is called outdated, and the note doesn't claim
  // to be up to date either.
  const outdated = Boolean(cloud.image && cloud.latest && cloud.image !== cloud.latest);
  return (
    <Group title="云电脑" id="computer">
      <Row
        title="现在"
        note={[cloud.vezuzido && `Bot 引擎 ${cloud.vezuzido}`, cloud.image && `镜像 ${cloud.image}`]
          .filter(Boolean)
          .join(" · ")}
      >
        <span className={styles.value}>{cloudText[cloud.state]}</span>
      </Row>
      {!guest && (
        <>
          <Row
            title="更新云电脑"
            note={
              outdated
                ? "有新版本。文件和登录都会保留，所有 Bot 一起更新。"
                : `${cloud.latest ? "已是最新版本。也可以" : "可以"}重启一次，文件和登录都会保留。`
            }
          >
            <Button
              size={28}
              disabled={busy !== ""}
              onClick={() => void act("update", onRestart, () => tell("正在更新，半分钟左右会重新连上。"))}
            >
              {busy === "update" ? "正在更新…" : outdated ? "更新" : "重启"}
            </Button>
          </Row>
          <Row title="重置云电脑" note="电脑卡住时用。回到最近一次备份，之后的改动会丢掉。">
            <Button size={28} tone="danger" onClick={onReset}>
              重置
            </Button>
          </Row>
        </>
      )}
    </Group>
  );
}
