import type { Card } from "../../app/model/cards.ts";
import { outside } from "../kit/outside.ts";
import { hostOf, strayHost } from "../message/markdown/links.ts";
import styles from "./Link.module.css";
import { joined } from "./parts/card-texts.ts";
import { Frame } from "./parts/Frame.tsx";

const textIn = (card: object, ...names: string[]): string => {
  for (const name of names) {
    const value = (card as Record<string, unknown>)[name];
    if (typeof value === "string" && value !== "") return value;
  }
  return "";
};

/** A link, and whatever else has no view of its own: what it says, and where it leads. */
export function LinkCard({ card }: { card: Card }) {
  const url = textIn(card, "url");
  const named = textIn(card, "site");
  const host = hostOf(url);
  const site =
    strayHost(url, `${named} ${textIn(card, "title", "name")}`) ||
    (named.includes(host) ? named : joined(named, host));
  const title = textIn(card, "title", "name") || site || url || "卡片";
  const note = textIn(card, "note", "summary", "reason");
  return (
    <Frame label={title} className={styles.link}>
      <a {...outside(url)}>
        {site && site !== title && <small>{site}</small>}
        <b>{title}</b>
        {note && <span>{note}</span>}
      </a>
    </Frame>
  );
}
