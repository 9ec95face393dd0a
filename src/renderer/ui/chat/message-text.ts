import { quoteBlock } from "../../app/model/draft.ts";
import { isMessage, type Message, shownIn, writtenIn } from "../../app/model/written.ts";
import type { Store } from "../../app/store/ops.ts";
import type { View } from "./view.ts";

const nameOf = (store: Store, id: string): string | undefined =>
  store.snapshot().bots.find((bot) => bot.id === id)?.name;

export const chatName = ({ chat, store }: View): string => nameOf(store, chat) ?? "";

/** Who said it. */
export function authorOf(view: View, line: Message): string {
  if (line.role === "user") return "我";
  return (line.speaker !== undefined && nameOf(view.store, line.speaker)) || chatName(view);
}

/** The messages with these ids, in the order of the chat. */
export function messagesIn({ chat, store }: View, ids: readonly string[]): Message[] {
  const wanted = new Set(ids);
  return (store.snapshot().lines[chat] ?? []).filter(isMessage).filter(({ id }) => wanted.has(id));
}

export const markdownOf = (view: View, lines: readonly Message[]): string =>
  lines
    .map((line) => {
      const time = line.at ? ` · ${new Date(line.at).toLocaleString()}` : "";
      // Nothing that one wrote begins a message of another.
      const text = writtenIn(line).replace(/^(?=\*\*.+\*\* · )/gm, "\\");
      return `**${authorOf(view, line)}**${time}\n\n${text}`;
    })
    .join("\n\n---\n\n");

/** Asks the Bot to keep a message in mind. What a Bot said, such as from somebody's mail, is no word of the person's. */
export const referenceTo = (line: Message): string =>
  `保留这条消息作为参考：\n\n${line.role === "bot" ? quoteBlock(shownIn(line)) : shownIn(line)}`;
