import type { Backup } from "../../../src/renderer/ui/entry/backups.ts";
import { dayText, weekdayText } from "../../../src/shared/times.ts";

const names: Readonly<Record<string, string>> = {
  latest: "现在的样子",
  previous: "上一次备份",
  undo: "回到以前之前的样子",
};

export function backupName({ kind, savedAt }: Pick<Backup, "kind" | "savedAt">): string {
  if (Object.hasOwn(names, kind)) return names[kind]!;
  return `${dayText(savedAt)} ${weekdayText(savedAt)} 最后的样子`;
}
