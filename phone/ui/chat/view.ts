import { createContext, use } from "react";
import type { ChatLine } from "../../../src/renderer/app/model/lines.ts";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import type { MediaItem } from "../../../src/renderer/ui/message/visuals.ts";

/** What a line of the open chat can ask of it. */
interface ChatActions {
  chat: string;
  room: boolean;
  /** Answers the question or card of that line, in a room the member that asked; tells whether it was sent. */
  send(text: string, asked?: ChatLine): Promise<boolean>;
  openBot(id: string): void;
  /** Opens the menu of a message. */
  openMenu(at: Point, line: ChatLine): void;
  /** Shows pictures over the whole page, beginning with that one. */
  openPictures(items: readonly MediaItem[], start: number): void;
}

/** No reply is in progress: questions and cards can be answered. */
export const Resting = createContext(true);

/** The line at which something was found. */
export const Found = createContext<string | undefined>(undefined);

export const ChatActs = createContext<ChatActions | undefined>(undefined);

export function useChatActs(): ChatActions {
  const acts = use(ChatActs);
  if (!acts) throw new Error("ChatActs missing");
  return acts;
}
