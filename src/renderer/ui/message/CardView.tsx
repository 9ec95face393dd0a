import type { Card } from "../../app/model/cards.ts";

export interface CardViewProps {
  card: Card;
  chat: string;
  /** No reply is in progress. */
  live: boolean;
  /** Every text that the person has sent in this chat, trimmed. */
  said: ReadonlySet<string>;
  onSend(text: string): void;
  /** Opens the side page of one entry of a listing; -1 for all. */
  onOpen?(index: number): void;
}

/** One card of a chat. */
export function CardView(_: CardViewProps) {
  return null;
}
