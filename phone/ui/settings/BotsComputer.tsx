/*
 * Shows the state and versions of the cloud computer and gives the owner buttons to restart,
 * update or reset it. Restarting goes straight through the run it is given, while reset only calls
 * onReset, so that the page can ask first. Others see the same facts without the buttons.
 */
import { useCloudComputer } from "../../../src/renderer/app/cloud-computer.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useOps } from "../../store/store.ts";
import type { Run } from "./Computer.tsx";

const states = {
  running: "醒着",
  asleep: "在休息，发消息会叫醒它",
  preparing: "正在醒来…",
  unknown: "看不到状态",
};

interface BotsComputerProps {
  /**
   * The name of the action under way, or "" when there is none. Another action, such as "reset",
   * disables the button too, but only "update" changes its text.
   */
  busy: string;
  run: Run;
  owner: boolean;
  onReset(): void;
}

/** How the computer is doing that the Bots live on. */
export function BotsComputer({ owner, busy, run, onReset }: BotsComputerProps) {
  const { cloud, restart } = useCloudComputer(useOps().host);
  const { state, vezuzido, image, latest } = cloud;
  // Both versions must be known: with no latest or no image there is nothing to compare, and no
  // update is offered. The button sends restart("update") either way; this only decides its
  // wording and the extra row.
  const newer = latest !== undefined && image !== undefined && latest !== image;
  const about = [vezuzido && `VezuZido ${vezuzido}`, image && `镜像 ${image}`];
  return (
    <Group title="Bot 的电脑" id="computer" note="所有 Bot 共用这一台云电脑。">
      <Row title={states[state]} note={about.filter(Boolean).join(" · ")}>
        {owner && (
          <Button
            size={36}
            disabled={busy !== ""}
            onClick={() => void run("update", () => restart("update"), "正在更新，半分钟左右会重新连上。")}
          >
            {busy === "update" ? "正在更新…" : newer ? "更新" : "重启"}
          </Button>
        )}
      </Row>
      {newer && <Row title="有新版本" note="更新会保留文件和登录，所有 Bot 一起更新。" />}
      {owner && (
        <Row title="重置它的电脑" note="回到最近一次备份（最多十分钟前）的样子。" tone="danger">
          <Button size={36} tone="danger" onClick={onReset}>
            重置…
          </Button>
        </Row>
      )}
    </Group>
  );
}
