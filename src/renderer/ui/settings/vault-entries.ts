import { useCallback, useEffect, useRef, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import type { VaultEntry, VaultSource } from "../entry/person-vault.ts";

const notOffered = "云端还不支持这个操作";

/** What is kept in one place of the vault, and why it could not be read or changed. */
export function useVaultEntries(source: VaultSource) {
  const [entries, setEntries] = useState<VaultEntry[]>();
  const [problem, setProblem] = useState("");
  const newest = useRef(source);
  newest.current = source;
  const load = useCallback(async () => {
    let [listed, wrong]: [VaultEntry[], string] = [[], ""];
    try {
      listed = await source.list();
    } catch (error) {
      const message = messageOf(error);
      wrong = message === notOffered ? "云端还不支持保险库，先在「电脑」页更新一次" : message;
    }
    // The list of the other place may come late.
    if (newest.current !== source) return;
    setEntries(listed);
    setProblem(wrong);
  }, [source]);
  useEffect(() => {
    void load();
    return gatewayBack.subscribe(() => void load());
  }, [load]);
  return {
    entries,
    problem,
    load,
    /** The entries of another place are on their way. */
    empty: () => setEntries(undefined),
    remove({ id }: VaultEntry) {
      source.remove(id).then(load, (error) => setProblem(messageOf(error)));
    },
  };
}
