import { useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import {
  asItStands,
  changedMeanwhile,
  decide,
  type PendingChange,
  preview,
} from "../../app/pending-changes.ts";
import { useOps } from "../../app/store/store.ts";
import { type Shown, shownOf } from "./PendingSheet.tsx";

/** Shows what a Bot would change about itself, and settles it as the person decides: they agree to what they saw. */
export function useDeciding(bot: string, reload: () => Promise<unknown>) {
  const store = useOps();
  const { host } = store;
  const [busy, setBusy] = useState("");
  const [problem, setProblem] = useState("");
  const [showing, setShowing] = useState<Shown>();

  const show = async (item: PendingChange) => {
    setProblem("");
    try {
      const { before, after } = await preview(host, bot, item);
      setShowing(shownOf(item, before, after));
    } catch (error) {
      setProblem(messageOf(error));
    }
  };
  /** What agreeing changes by now; nothing when the person has yet to see it. */
  const seen = async (item: PendingChange) => {
    const now = await asItStands(host, bot, item);
    const fresh = shownOf(now.item, now.before, now.after);
    const told = showing
      ? (showing.before !== now.before || showing.after !== now.after) && changedMeanwhile
      : fresh.rows.some(({ mark, line }) => mark === "-" && line.trim()) &&
        "划掉的几行会从它的文件里删掉，看过再决定。";
    if (!told) return fresh;
    setShowing(fresh);
    setProblem(told);
    void reload();
    return undefined;
  };
  const settle = async (item: PendingChange, approve: boolean) => {
    setBusy(item.id);
    setProblem("");
    try {
      const read = approve && (showing !== undefined || item.kind === "rule");
      const agreed = read ? await seen(item) : { item, before: undefined };
      if (agreed) {
        await decide(host, bot, agreed.item, approve, agreed.before);
        setShowing(undefined);
        await reload();
        if (item.kind === "rule" && item.file === "AGENTS.md") void store.loadProfile(bot);
      }
    } catch (error) {
      setProblem(messageOf(error));
    }
    setBusy((now) => (now === item.id ? "" : now));
  };
  const close = () => {
    setShowing(undefined);
    setProblem("");
  };
  return { busy, problem, showing, show, settle, close };
}
