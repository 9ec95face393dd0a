import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { useStore } from "../../store/store.ts";

interface CloudList<T> {
  entries: readonly T[];
  read(): Promise<unknown>;
  /** What stands in place of the entries, with the words for a list that has none. */
  instead(none: string): string;
}

/** What the cloud keeps of the person's devices or backups. */
export function useCloudList<T>(
  path: "/session/machines" | "/session/backups",
  readAnswer: (answer: unknown) => readonly T[],
): CloudList<T> {
  const [ready, { host }] = useStore(({ link }) => link.phase === "ready");
  const { data, error, reload } = useRemote(path, async () => readAnswer(await host.session(path)));
  return {
    entries: data ?? [],
    read: reload,
    instead: (none) => (data ? none : !ready ? "连上后才能看" : error ? `没读到：${error}` : "正在读取…"),
  };
}
