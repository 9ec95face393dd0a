import type { ReactionChip } from "../../app/store/reactions.ts";

/** The emoji of the chip that says that a Bot is reading. */
export const looking = "halvex:looking";

export interface ReactionRowProps {
  groups: readonly ReactionChip[];
  side: "bot" | "user";
  /** As `reactionKey` makes it. */
  reactKey: string;
  /** Given where the person may react. */
  onToggle?(emoji: string): void;
}

/** The emojis on the corner of a message. */
export function ReactionRow(_: ReactionRowProps) {
  return null;
}

export const chipWidth = ({ count }: ReactionChip): number =>
  count > 1 ? 38 + 7 * String(count).length : 30;

export const chipsWidth = (chips: readonly ReactionChip[]): number =>
  chips.reduce((sum, chip) => sum + chipWidth(chip) + 4, chips.length > 0 ? -4 : 0);
