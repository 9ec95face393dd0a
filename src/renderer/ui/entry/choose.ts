import type { Store } from "../../app/store/ops.ts";
import { tellPage } from "../../app/surroundings/events.ts";

/** Goes to a chat; in the one that is open already, what lies over the conversation gives way. */
export function choose(store: Store, chat: string): void {
  if (store.snapshot().selection === chat) tellPage("halvex:again", { bot: chat });
  store.select(chat);
}
