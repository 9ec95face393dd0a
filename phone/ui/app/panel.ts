/** What the page shows over its chat, one at a time. */
export type Panel =
  | { kind: "new" }
  /** `with` names the first member. */
  | { kind: "room"; with?: string }
  /** `focus` is the settings section to open at. */
  | { kind: "settings"; focus?: string }
  | { kind: "palette" }
  /** `start` is the app to open at. */
  | { kind: "apps"; start?: string }
  | { kind: "guide" }
  | { kind: "profile"; id: string; page?: "files" };

/** Opens a panel in place of the one that is open; without one closes it. */
export type OnPanel = (panel?: Panel) => void;

/** What the person looks for in a chat, and the line in which it was found. */
export interface Sought {
  words: string;
  line?: string;
}

export type OnChat = (id: string, sought?: Sought) => void;
