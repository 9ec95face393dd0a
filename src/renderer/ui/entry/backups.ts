import type { Host } from "../../../shared/channels.ts";
import { type Backup, type Machine, readBackup, readMachine } from "../../../shared/cloud/account.ts";
import { many, record } from "../../../shared/read.ts";
import { dayText, weekdayText } from "../../../shared/times.ts";
import { begun } from "../../app/cloud-computer.ts";
import { fetchAnew } from "../../app/surroundings/remote.ts";

export type { Backup, Machine };

export const readMachines = (answer: unknown): Machine[] => many(readMachine)(record(answer).machines);

const pathOf = ({ machineId }: Machine) => `/session/machines/${encodeURIComponent(machineId)}` as const;

export const renameMachine = (host: Host, machine: Machine, label: string) =>
  host.session(pathOf(machine), { method: "PATCH", body: { label } });

export const removeMachine = (host: Host, machine: Machine) =>
  host.session(pathOf(machine), { method: "DELETE" });

/** The last moment that a date can hold. */
const lastDay = 8.64e15;

export const readBackups = (answer: unknown): Backup[] =>
  many(readBackup)(record(answer).backups)
    // Going back to one without an id would go back to the latest; one without a day can't be told from others.
    .filter(({ id, savedAt }) => id && savedAt > 0 && savedAt < lastDay);

/** Where the lists of them are kept. */
export const backupsKey = "/session/backups";

/** Takes all Bots back to how they were then. */
export async function restoreBackup(host: Host, { id, savedAt }: Backup): Promise<void> {
  const load = async () => readBackups(await host.session(backupsKey));
  const now = (await fetchAnew(backupsKey, load, false)).find((one) => one.id === id);
  // Each new one gets the id of the one before.
  if (now?.savedAt !== savedAt) throw new Error("这份备份刚换成了新的，回去看过时间再选");
  await begun(
    host,
    host.session(`/session/restart?mode=reset&backup=${encodeURIComponent(id)}`, { method: "POST" }),
  );
}

const names: Record<string, string> = { latest: "最新", previous: "上一次备份", undo: "上次恢复之前" };

export function backupLabel({ kind, savedAt }: Pick<Backup, "kind" | "savedAt">): string {
  if (Object.hasOwn(names, kind)) return names[kind]!;
  return `${dayText(savedAt)}（${weekdayText(savedAt)}）`;
}
