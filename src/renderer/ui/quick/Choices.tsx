/*
 * Lists the Bots as buttons, marks the current and the default one, and hands the chosen id to the
 * owner, who decides whether the list stays open.
 */
import type { Bot } from "../../app/model/bots.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Icon } from "../kit/Icon.tsx";
import styles from "./QuickChat.module.css";

interface ChoicesProps {
  bots: readonly Bot[];
  /**
   * Compared by identity, so it has to be the very object in `bots`; an equal copy would leave
   * every row unmarked.
   */
  current?: Bot;
  defaultId?: string;
  onChoose(id: string): void;
}

/** Whom to ask instead. */
export const Choices = ({ bots, current, defaultId, onChoose }: ChoicesProps) => (
  <ul className={styles.choices}>
    {bots.map((bot) => (
      <li key={bot.id}>
        <button
          type="button"
          className={styles.choice}
          aria-current={bot === current || undefined}
          onClick={() => onChoose(bot.id)}
        >
          <Avatar look={bot.look} size={20} />
          <span className={styles.name}>{bot.name}</span>
          {bot.id === defaultId && <small>主 Bot</small>}
          {bot === current && <Icon name="check" size={13} />}
        </button>
      </li>
    ))}
  </ul>
);
