import { useState } from "react";
import {
  asItStands,
  blocker,
  changedMeanwhile,
  decide,
  isUntold,
  type PendingChange,
  preview,
  unseen,
} from "../../app/pending-changes.ts";
import { useOps } from "../../app/store/store.ts";
import { unfold } from "../cards/unread.ts";
import { useActing } from "../kit/acting.ts";
import { type Shown, shownOf } from "./PendingSheet.tsx";

/** Shows what a Bot would change about itself, and settles it as the person decides: they agree to what they saw. */
export function useDeciding(bot: string, reload: () => Promise<unknown>) {
  const store = useOps();
  const { host } = store;
  const { busy, problem, note, act, tell } = useActing();
  const [showing, setShowing] = useState<Shown>();

  const show = async (item: PendingChange) => {
    if (item.kind === "rule" && isUntold(item)) return tell(blocker(item));
    await act(
      `show ${item.id}`,
      () => preview(host, bot, item),
      ({ before, after }) => setShowing(shownOf(item, before, after)),
    );
  };
  /** What agreeing changes by now, and what has to be said where the person has yet to see it. */
  const look = async (item: PendingChange) => {
    const now = await asItStands(host, bot, item);
    const fresh = shownOf(now.item, now.before, now.after);
    const told = showing
      ? (showing.before !== now.before || showing.after !== now.after) && changedMeanwhile
      : unseen(fresh.rows);
    return { fresh, told };
  };
  const settle = async (item: PendingChange, approve: boolean) => {
    if (approve && unfold([item])) return;
    await act(
      `${approve ? "accept" : "decline"} ${item.id}`,
      async () => {
        const now = approve ? await look(item) : undefined;
        if (now?.told) {
          void reload();
          return now;
        }
        await decide(host, bot, now?.fresh.item ?? item, approve, now?.fresh.before);
        await reload();
        if (item.kind === "rule" && item.file === "AGENTS.md") void store.loadProfile(bot);
        return undefined;
      },
      (now) => {
        setShowing(now?.fresh);
        if (now?.told) tell(now.told);
      },
    );
  };
  const close = () => {
    setShowing(undefined);
    tell();
  };
  return { busy: busy !== "", problem: problem || note, showing, show, settle, close };
}
