import type { Store } from "../../app/store/ops.ts";
import { turnAway } from "../kit/writing.ts";

/**
 * Leads to the chat that was just made under this name. What the person has `typed` behind the name meanwhile is their
 * first message there.
 */
export function leadTo(store: Store, chat: string, name: string, typed = name): void {
  const since = typed.startsWith(name) ? typed.slice(name.length) : "";
  if (since) store.draft(chat, since);
  turnAway();
  store.select(chat);
}
