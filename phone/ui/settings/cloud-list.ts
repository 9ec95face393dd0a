import { useCallback, useEffect, useState } from "react";
import { useStore } from "../../store/store.ts";

export interface CloudList<T> {
  entries: readonly T[];
  read(): Promise<void>;
  /** What stands in place of the entries, with the words for a list that has none. */
  instead(none: string): string;
}

/** What the cloud keeps of the person's devices or backups. */
export function useCloudList<T>(
  path: "/session/machines" | "/session/backups",
  readAnswer: (answer: unknown) => readonly T[],
): CloudList<T> {
  const [ready, { host }] = useStore(({ link }) => link.phase === "ready");
  const [entries, setEntries] = useState<readonly T[]>();
  const read = useCallback(
    () =>
      host
        .session(path)
        .then((answer) => setEntries(readAnswer(answer)))
        .catch(() => setEntries((before = []) => before)),
    [host, path, readAnswer],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: what could not be read may be there with the link
  useEffect(() => void read(), [read, ready]);
  return {
    entries: entries ?? [],
    read,
    instead: (none) => (ready ? (entries ? none : "正在读取…") : "连上后才能看"),
  };
}
