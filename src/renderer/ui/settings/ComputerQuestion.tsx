/*
 * Words the question for what was asked and hands the answer back with the backup or machine that
 * it concerns. It keeps no state and does none of the work; the caller decides when the question
 * goes away.
 */
import type { ReactNode } from "react";
import { type Backup, backupLabel, type Machine } from "../entry/backups.ts";
import { Confirm } from "../kit/Confirm.tsx";

/**
 * `kind` settles which other field exists, so each case below can use its backup or machine
 * without a check.
 */
export type Asked =
  { kind: "reset" } | { kind: "rollback"; backup: Backup } | { kind: "remove"; machine: Machine };

interface ComputerQuestionProps {
  asked: Asked;
  busy: boolean;
  /** Why the last try failed. */
  problem: string;
  onCancel(): void;
  onReset(): void;
  onRollback(backup: Backup): void;
  onRemove(machine: Machine): void;
}

/** Asks before something is done on the page of the computers that can't be undone by a press. */
export function ComputerQuestion(props: ComputerQuestionProps) {
  const { asked, busy, problem, onCancel, onReset, onRollback, onRemove } = props;
  const shared = { busy, onCancel };
  // Puts the last failure under the text, where the person can still try again.
  const words = (text: string): ReactNode => (
    <>
      {text}
      {problem && <p role="alert">{problem}</p>}
    </>
  );
  // A new kind needs a case of its own, or nothing is shown for it.
  switch (asked.kind) {
    case "reset":
      return (
        <Confirm title="重置云电脑？" action="重置" danger onConfirm={onReset} {...shared}>
          {words("会回到最近一次备份，之后的改动会丢掉，所有 Bot 一起受影响。")}
        </Confirm>
      );
    // Not marked as danger, unlike the others: its text says that one can go back again.
    case "rollback":
      return (
        <Confirm
          title={`恢复到「${backupLabel(asked.backup)}」？`}
          action="恢复"
          onConfirm={() => onRollback(asked.backup)}
          {...shared}
        >
          {words(
            "所有 Bot 的对话、文件和设置都会换成那时的，之后还能再恢复回来。如果那份备份早于这台设备第一次连接，这台设备要重新登录。",
          )}
        </Confirm>
      );
    case "remove":
      return (
        <Confirm
          title={`移除「${asked.machine.label}」？`}
          action="移除"
          danger
          onConfirm={() => onRemove(asked.machine)}
          {...shared}
        >
          {words("只是从列表里去掉。")}
        </Confirm>
      );
  }
}
