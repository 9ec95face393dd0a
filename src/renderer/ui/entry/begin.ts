import { tellPage } from "../../app/surroundings/events.ts";

interface Drafts {
  addToDraft(chat: string, text: string): void;
}

/** Begins a text below what the person is writing in a chat, and leaves it to them there. */
export function begin(store: Drafts, chat: string, text: string): void {
  store.addToDraft(chat, text);
  tellPage("halvex:begun", { bot: chat });
}
