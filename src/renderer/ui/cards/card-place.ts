import type { Card } from "../../app/model/cards.ts";
import type { Entry } from "../../app/model/listings.ts";
import type { Blueprint } from "../../app/model/template.ts";

/** Where in a chat a card stands, and how it answers there. */
export interface CardPlace {
  /** The Bot's or the room's id. */
  chat: string;
  /** The Bot that shows the card; empty where nobody can tell. */
  bot: string;
  /** No reply is in progress: the card takes an answer. */
  live: boolean;
  /** The text with which the person has answered the card since it came. */
  answer?: string;
  /** Sends as the person, to the Bot that shows the card; answers false where that doesn't get through. */
  send(text: string): unknown;
  /** What is typed from now on is for the message to the Bot, though the card's answer is still to come. */
  goOn?(): void;
  /** Shows what a listing offers beside the chat. */
  openEntry(entry: Entry): void;
  /** Goes to the chat of another Bot. */
  openBot(id: string): void;
  /** Shows the browser of the Bot that shows the card. */
  watch(): void;
  /** Makes a template of a Bot. Where the page can't, the Bot is asked to. */
  templates?: {
    /** What would be published. */
    templateOf(bot: string): Promise<Blueprint>;
    /** Answers where it stands. */
    publishTemplate(template: Blueprint): Promise<string>;
  };
}

type CardOf<K extends Card["kind"]> = Extract<Card, { kind: K }>;

/** What every view of a card is drawn from. */
export interface CardProps<K extends Card["kind"]> {
  card: CardOf<K>;
  place: CardPlace;
}
