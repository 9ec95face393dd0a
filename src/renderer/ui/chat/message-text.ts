import type { BotLine, ChatLine, UserLine } from "../../app/model/lines.ts";
import { readable } from "../../app/model/text.ts";
import type { Store } from "../../app/store/ops.ts";
import type { View } from "./view.ts";

/** What can be chosen, forwarded and answered. */
export type Message = UserLine | BotLine;

export const isMessage = (line: ChatLine): line is Message => line.role === "user" || line.role === "bot";

/** What was written, or else the names of the files that came. */
export const writtenIn = ({ text, files }: Message): string => text || files.join("、");

/** A message as people paste it elsewhere. */
export const shownIn = (line: Message): string =>
  line.role === "bot" && line.text ? readable(line.text) : writtenIn(line);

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
      return `**${authorOf(view, line)}**${time}\n\n${writtenIn(line)}`;
    })
    .join("\n\n---\n\n");
