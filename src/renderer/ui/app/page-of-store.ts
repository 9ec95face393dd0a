/*
 * Adapts a `Store` to the `PageAccess` that shared parts of the interface use. The link and the
 * Bots are offered as a subscription with a getter, so a reader gets the state of the moment it
 * asks.
 */
import { lead } from "../../app/route.ts";
import type { Store } from "../../app/store/ops.ts";
import { favorites } from "../../app/surroundings/reactions.ts";
import { sentFiles } from "../../app/surroundings/sent.ts";
import { keepThumb, thumbOf } from "../../app/surroundings/thumbs.ts";
import type { PageAccess } from "../kit/page.ts";

/** A desktop window, for the parts that it shares with other pages. */
export const pageOf = ({ host, subscribe, snapshot, peek, fault }: Store): PageAccess => ({
  host,
  link: { subscribe, get: () => snapshot().link },
  bots: { subscribe, get: () => snapshot().bots },
  emojis: favorites,
  sent: sentFiles,
  thumbs: { thumbOf, keepThumb },
  follow: lead,
  // Without a selected chat there is nowhere to show it, and nothing happens.
  preview(source) {
    const { selection } = snapshot();
    if (selection !== undefined) peek(selection, source);
  },
  // The fault goes to the chat selected now, and the returned function remembers that chat. It
  // clears the fault only if the same problem still stands there, so a newer one survives.
  tell(problem) {
    const { selection } = snapshot();
    if (selection === undefined) return undefined;
    fault(selection, problem);
    return () => {
      if (snapshot().faults[selection] === problem) fault(selection, "");
    };
  },
});
