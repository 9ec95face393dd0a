import { stillOpen } from "../../app/model/approvals.ts";
import { type Telling, tellingOf } from "../../app/model/telling.ts";
import type { Store } from "../../app/store/ops.ts";
import type { StoreState } from "../../app/store/state.ts";

const nothing: Telling = { unread: 0, alarming: false };

/** What a chat has to tell beside the one on the screen, which shows it all itself. */
export function tellingIn(state: StoreState, { ownerOf }: Pick<Store, "ownerOf">, chat: string): Telling {
  if (state.selection === chat) return nothing;
  const own = stillOpen(state.approvals, Date.now()).filter(({ sessionKey }) => ownerOf(sessionKey) === chat);
  return tellingOf(state, chat, own);
}
