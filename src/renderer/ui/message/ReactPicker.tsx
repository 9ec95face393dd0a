export interface ReactPickerProps {
  /** The emojis that show as chosen. */
  marked: readonly string[];
  onPick(emoji: string): void;
  /** Runs after a pick too. */
  onClose(): void;
  /** Opens above its anchor. */
  up?: boolean;
}

/** Five emojis at hand, and all of them one press further. Its parent places it. */
export function ReactPicker(_: ReactPickerProps) {
  return null;
}
