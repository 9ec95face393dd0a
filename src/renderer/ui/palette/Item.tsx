/*
 * Draws the content of one palette row: a Bot's face or an icon, the title, an optional second
 * line and a check mark. The title's shape decides how it is drawn: a string as it is, a message
 * as an excerpt with the found words marked, and a list of parts as a trail with chevrons between
 * them.
 */
import { memo, type ReactNode } from "react";
import { cut } from "../../../shared/read.ts";
import { plain } from "../../app/model/text.ts";
import { Face } from "../entry/Face.tsx";
import { Icon } from "../kit/Icon.tsx";
import type { PaletteItem } from "./items.ts";
import styles from "./Palette.module.css";
import { excerpt, marks } from "./text.ts";

/** What a row of the palette shows, with the words that were searched for. */
export const Item = memo(function Item({ item, words }: { item: PaletteItem; words: readonly string[] }) {
  // A Bot's face wins over an icon, and an item with neither gets the gear.
  const { bot, icon = "gear", title, sub, checked } = item;
  return (
    <>
      {bot ? (
        <Face bot={bot} size={28} />
      ) : (
        <span className={styles.icon}>
          <Icon name={icon} size={15} />
        </span>
      )}
      <span className={styles.words}>
        <span className={styles.title}>
          {typeof title === "string" ? (
            title
          ) : "message" in title ? (
            <Marked text={excerpt(plain(title.message), words)} words={words} />
          ) : (
            <Trail parts={title} />
          )}
        </span>
        {sub && <span className={styles.sub}>{sub}</span>}
      </span>
      {checked && <Icon name="check" />}
    </>
  );
});

/** Where a setting stands. */
const Trail = ({ parts }: { parts: readonly string[] }): ReactNode => (
  <span className={styles.trail}>
    {parts.map((part, index) => (
      <span key={part}>
        {part}
        {index < parts.length - 1 && <Icon name="chevron" size={11} />}
      </span>
    ))}
  </span>
);

/** As much of a message as a row may show. */
const longest = 120;

/**
 * Cutting comes before marking, so a word beyond the limit is not marked. The pieces hold no
 * state, so their index will do as key.
 */
const Marked = ({ text, words }: { text: string; words: readonly string[] }): ReactNode =>
  marks(cut(text, longest), words).map(({ text, hit }, index) =>
    hit ? <mark key={index}>{text}</mark> : <span key={index}>{text}</span>,
  );
