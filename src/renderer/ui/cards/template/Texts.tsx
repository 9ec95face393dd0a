import { visible } from "../../../../shared/visible.ts";
import { Exact } from "../parts/Exact.tsx";
import styles from "./Texts.module.css";
import type { Brought } from "./texts.ts";

interface TextsProps {
  texts: readonly Brought[];
  /** By text: names it among all that may be folded. */
  names: readonly string[];
}

/** What the new Bot will go by, in the words of whoever made the template. */
export const Texts = ({ texts, names }: TextsProps) => (
  <ul className={styles.texts}>
    {texts.map(({ title, detail, text }, index) => (
      <li key={names[index]}>
        <p>
          <b>{title}</b> {detail}
        </p>
        <Exact card={names[index]!} text={visible(text)} />
      </li>
    ))}
  </ul>
);
