/*
 * Turns the pending question into a confirm dialog with its own wording and action. Computer
 * decides which question is open; the kind picks the branch here, and confirming starts the work.
 * Reset, rollback and remove go through run, which reports progress and closes the question
 * afterwards. Unpairing calls the host directly.
 */
import type { ReactNode } from "react";
import { useCloudComputer } from "../../../src/renderer/app/cloud-computer.ts";
import {
  type Backup,
  type Machine,
  removeMachine,
  restoreBackup,
} from "../../../src/renderer/ui/entry/backups.ts";
import { Confirm } from "../../../src/renderer/ui/kit/Confirm.tsx";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import { backupName } from "./backup-name.ts";
import type { Run } from "./Computer.tsx";

/**
 * Rollback and remove carry the item they are about, so a branch can reach backup or machine only
 * after the kind was checked.
 */
export type Asking =
  { kind: "reset" | "unpair" } | { kind: "rollback"; backup: Backup } | { kind: "remove"; machine: Machine };

interface ComputerQuestionProps {
  asking: Asking;
  busy: boolean;
  /** Why the last try failed. */
  problem: string;
  run: Run;
  /**
   * Reads the device list again after a removal.
   */
  again(): Promise<unknown>;
  onCancel(): void;
}

/** Asks before what can't be taken back at once. */
export function ComputerQuestion({
  asking,
  busy,
  problem,
  run,
  again,
  onCancel,
}: ComputerQuestionProps): ReactNode {
  const { host } = useOps();
  const { restart } = useCloudComputer(host);
  // Holds what the four questions share. The problem is drawn inside the dialog, so that a failed
  // try can be read and repeated without asking anew.
  const dialog = (title: string, action: string, onConfirm: () => void, text = "") => (
    <Confirm
      title={title}
      action={action}
      back="算了"
      danger
      busy={busy}
      onCancel={onCancel}
      onConfirm={onConfirm}
    >
      {text}
      <Problem text={problem} />
    </Confirm>
  );
  switch (asking.kind) {
    case "reset":
      return dialog(
        "回到最近一次备份的样子？",
        "重置",
        () => void run("reset", () => restart("reset"), "正在重置，半分钟左右会重新连上。"),
        "之后的改动会丢掉，所有 Bot 一起受影响。",
      );
    case "rollback": {
      const { backup } = asking;
      return dialog(
        `回到「${backupName(backup)}」？`,
        "回到那时",
        () =>
          void run("rollback", () => restoreBackup(host, backup), "正在回到那时的样子，十几秒后会重新连上。"),
        "所有 Bot 的对话、文件、设置都会换成那时的。早于这台设备连接时间的备份会让它需要重新连一次。之后还能再回来。",
      );
    }
    case "remove": {
      const { machine } = asking;
      return dialog(
        `把「${machine.label}」从列表里移除？`,
        "移除",
        () =>
          void run("remove", async () => {
            // The removal and the new reading are one piece of work: the question stays busy until
            // the list was fetched, and a failure in either ends up as its problem.
            await removeMachine(host, machine);
            await again();
          }),
      );
    }
    case "unpair":
      return dialog(
        "断开后要重新连一次。",
        "断开",
        () => void host.unpair(),
        "云电脑上的 Bot 和对话都还在。",
      );
  }
}
