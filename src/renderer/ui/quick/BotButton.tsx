/*
 * Draws the button with the face of the Bot that is asked; without one it is disabled and shows a
 * plain icon.
 */
import type { Bot } from "../../app/model/bots.ts";
import { useMood } from "../entry/mood.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Icon } from "../kit/Icon.tsx";
import styles from "./QuickChat.module.css";

interface BotButtonProps {
  bot?: Bot;
  /** There are others to ask. */
  several: boolean;
  choosing: boolean;
  onClick(): void;
}

/** Shows who is asked, and leads to the others. */
export const BotButton = ({ bot, several, choosing, onClick }: BotButtonProps) => (
  <button
    type="button"
    className={styles.bot}
    disabled={!bot}
    aria-label={bot ? `问 ${bot.name}` : "还没有 Bot"}
    aria-expanded={choosing}
    title={several ? "换一个 Bot（Tab）" : undefined}
    onClick={onClick}
  >
    {bot ? <Face bot={bot} /> : <Icon name="smile" size={20} />}
  </button>
);

/**
 * A component of its own because useMood needs an id, and a hook must not be called only when
 * there happens to be a Bot.
 */
const Face = ({ bot: { id, look } }: { bot: Bot }) => <Avatar look={look} size={28} mood={useMood(id)} />;
