import type { ReactionChip } from "../../app/model/reactions.ts";

/** The emoji of the chip that says that a Bot is reading. */
export const looking = "halvex:looking";

/** One number per digit beside the emoji; a single reaction shows none. */
export const chipWidth = ({ count }: ReactionChip): number =>
  count > 1 ? 38 + 7 * String(count).length : 30;

export const chipsWidth = (chips: readonly ReactionChip[]): number =>
  chips.reduce((sum, chip) => sum + chipWidth(chip) + 4, chips.length > 0 ? -4 : 0);

/** A chip on the screen: it may have just come, grown, or be on its way out. */
interface ShownChip {
  chip: ReactionChip;
  phase: "idle" | "pop" | "bump" | "exit";
  /** Counts the changes, so that a movement can begin anew. */
  turn: number;
}

export const still = (chips: readonly ReactionChip[]): ShownChip[] =>
  chips.map((chip) => ({ chip, phase: "idle", turn: 0 }));

/** What is on the screen once these are the chips; `landed` tells which emojis have just come. */
export function nextChips(
  shown: readonly ShownChip[],
  chips: readonly ReactionChip[],
  landed: (emoji: string) => boolean,
): ShownChip[] {
  const staying = shown.filter(({ phase }) => phase !== "exit");
  const next = chips.map((chip): ShownChip => {
    const before = staying.find((other) => other.chip.emoji === chip.emoji);
    if (!before) return { chip, phase: landed(chip.emoji) ? "pop" : "idle", turn: 0 };
    if (before.chip.count === chip.count) return { ...before, chip };
    return { chip, phase: chip.count > before.chip.count ? "bump" : before.phase, turn: before.turn + 1 };
  });
  for (const [index, old] of shown.entries()) {
    if (old.phase === "exit" || chips.some(({ emoji }) => emoji === old.chip.emoji)) continue;
    next.splice(index, 0, { ...old, phase: "exit" });
  }
  return next;
}
