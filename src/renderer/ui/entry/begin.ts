import { tellPage } from "../../app/surroundings/events.ts";

interface Drafts {
  snapshot(): { drafts: Readonly<Record<string, string>> };
  draft(chat: string, text: string): void;
}

/** Begins a text below what the person is writing in a chat, and leaves it to them there. */
export function begin(store: Drafts, chat: string, text: string): void {
  const draft = store.snapshot().drafts[chat]?.trimEnd();
  store.draft(chat, draft ? `${draft}\n\n${text}` : text);
  tellPage("halvex:begun", { bot: chat });
}
