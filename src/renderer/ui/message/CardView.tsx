import type { Card } from "../../app/model/cards.ts";
import styles from "./CardView.module.css";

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

const textAt = (card: object, ...names: string[]): string => {
  for (const name of names) {
    const value = (card as Record<string, unknown>)[name];
    if (typeof value === "string" && value !== "") return value;
  }
  return "";
};

/** One card of a chat; a kind without a view of its own shows where it leads and what it says. */
export function CardView({ card }: CardViewProps) {
  const url = textAt(card, "url");
  const site = textAt(card, "site");
  const title = textAt(card, "title", "name");
  const note = textAt(card, "note", "summary", "reason");
  const words = (
    <>
      {title && site && <small>{site}</small>}
      <b>{title || site || url || "卡片"}</b>
      {note && <span>{note}</span>}
    </>
  );
  if (!/^https?:/i.test(url)) return <div className={styles.card}>{words}</div>;
  return (
    <a className={styles.card} href={url} target="_blank" rel="noreferrer">
      {words}
    </a>
  );
}
