import { useCallback, useEffect, useMemo, useState } from "react";
import { keyOf } from "../../app/model/session-keys.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { readListing } from "./workspace.ts";

const quiet = 250;

/** A folder in a Bot's workspace, or what was found there: the files are searched at each pause in typing. */
export function useFolder(id: string) {
  const [{ ready, bots }, { host }] = useStore(({ link, bots }) => ({ ready: link.phase === "ready", bots }));
  const [path, setPath] = useState("");
  const [words, setWords] = useState("");
  const [search, setSearch] = useState("");
  useEffect(() => {
    const settle = setTimeout(() => setSearch(words.trim()), quiet);
    return () => clearTimeout(settle);
  }, [words]);

  const { data, error } = useRemote<unknown>(
    ready ? `files:${id}:${path}:${search}` : undefined,
    () =>
      host.call("sessions.files.list", {
        sessionKey: keyOf(id),
        agentId: id,
        ...(path && { path }),
        ...(search && { search }),
      }),
    { persist: !search, keep: search !== "" || words.trim() !== "" },
  );
  const others = bots.flatMap((bot) => (bot.id === id ? [] : bot.id)).join("\n");
  const listing = useMemo(
    () => (data === undefined ? undefined : readListing(data, new Set(others.split("\n")), search !== "")),
    [data, others, search],
  );

  const turnTo = useCallback((folder: string) => {
    setWords("");
    setSearch("");
    setPath(folder);
  }, []);
  return { path, turnTo, words, setWords, search, listing, error };
}
