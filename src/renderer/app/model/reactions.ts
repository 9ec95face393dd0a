/** What the bar under a line shows of one emoji. */
export interface ReactionChip {
  emoji: string;
  count: number;
  mine: boolean;
  /** "你" for the person. */
  names: string[];
}

const keycap = /^[\d#*]\ufe0f?\u20e3$/;
const picture =
  /^(?=.*[\p{Extended_Pictographic}\p{RI}])(?:[\p{Extended_Pictographic}\p{Emoji_Modifier}\p{RI}\u{e0020}-\u{e007f}]|\u200d|\ufe0f){1,10}$/u;

/** Whoever reacts could lay words over the chat otherwise. */
export const isEmoji = (text: string): boolean => keycap.test(text) || picture.test(text);
