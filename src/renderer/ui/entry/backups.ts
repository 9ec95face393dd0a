import { number, record, records, string } from "../../../shared/read.ts";

export interface Machine {
  machineId: string;
  label: string;
  kind: string;
  connected: boolean;
  lastHeartbeatAt: number;
}

export const readMachines = (answer: unknown): Machine[] =>
  records(record(answer).machines).map((one) => ({
    machineId: string(one.machineId),
    label: string(one.label),
    kind: string(one.kind),
    connected: one.connected === true,
    lastHeartbeatAt: number(one.lastHeartbeatAt) ?? 0,
  }));

export interface Backup {
  id: string;
  kind: string;
  savedAt: number;
  /** In bytes. */
  size: number;
}

/** The last moment that a date can hold. */
const lastDay = 8.64e15;

export const readBackups = (answer: unknown): Backup[] =>
  records(record(answer).backups)
    .map((one) => ({
      id: string(one.id),
      kind: string(one.kind),
      savedAt: number(one.savedAt) ?? 0,
      size: number(one.size) ?? 0,
    }))
    // Going back to one without an id would go back to the latest; one without a day can't be told from others.
    .filter(({ id, savedAt }) => id && savedAt > 0 && savedAt < lastDay);

const names: Record<string, string> = { latest: "最新", previous: "上一次备份", undo: "上次恢复之前" };

export function backupLabel({ kind, savedAt }: Pick<Backup, "kind" | "savedAt">): string {
  if (Object.hasOwn(names, kind)) return names[kind]!;
  const date = new Date(savedAt);
  return `${date.getMonth() + 1}月${date.getDate()}日（周${"日一二三四五六"[date.getDay()]}）`;
}
