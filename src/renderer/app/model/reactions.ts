/** What the bar under a line shows of one emoji. */
export interface ReactionChip {
  emoji: string;
  count: number;
  mine: boolean;
  /** "你" for the person. */
  names: string[];
}
