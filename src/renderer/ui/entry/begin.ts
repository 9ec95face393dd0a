import type { Store } from "../../app/store/ops.ts";
import { tellPage } from "../../app/surroundings/events.ts";

/** Begins a text below what the person is writing in a chat, and leaves it to them there. */
export function begin(store: Store, chat: string, text: string): void {
  const draft = store.snapshot().drafts[chat]?.trimEnd();
  store.draft(chat, draft ? `${draft}\n\n${text}` : text);
  tellPage("halvex:begun", { bot: chat });
}
