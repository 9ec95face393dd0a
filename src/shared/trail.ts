import { botOf } from "./calls.ts";
import { cut } from "./read.ts";
import type { TrailEntry } from "./records.ts";

/** That a command ran, by its first line. */
export function runTitle(command: string): string {
  const [line = "", ...more] = command.trim().split("\n");
  const rest = more.length > 0 ? `…（共 ${more.length + 1} 行）` : line.length > 60 ? "…" : "";
  return `运行 ${cut(line, 60)}${rest}`;
}

/** So many notes of what the Bots did are kept. */
const mostEntries = 300;

const kindOf = ({ sessionKey, command, outcome }: TrailEntry) => `${botOf(sessionKey)} ${command} ${outcome}`;

/** Without the oldest of what came most often, until few enough are left: no crowd of calls pushes out the others. */
export function withinBounds(entries: readonly TrailEntry[]): TrailEntry[] {
  const kept = [...entries];
  while (kept.length > mostEntries) {
    const counts = new Map<string, number>();
    for (const entry of kept) counts.set(kindOf(entry), (counts.get(kindOf(entry)) ?? 0) + 1);
    const most = Math.max(...counts.values());
    kept.splice(
      kept.findIndex((entry) => counts.get(kindOf(entry)) === most),
      1,
    );
  }
  return kept;
}
