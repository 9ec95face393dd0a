/** What the main window shows over its chat, one at a time. */
export type Panel =
  | { kind: "new" }
  /** `with` names the first member. */
  | { kind: "room"; with?: string }
  /** `focus` is the settings section to open at. */
  | { kind: "settings"; focus?: string }
  | { kind: "palette" }
  | { kind: "keys" }
  /** `start` is the app to open at. */
  | { kind: "apps"; start?: string }
  | { kind: "phone" }
  | { kind: "memory" }
  | { kind: "guide" }
  /** A Bot or room in the side pane. */
  | { kind: "profile"; id: string; page?: string };

/** Opens a panel in place of the one that is open; without one closes it. */
export type OnPanel = (panel?: Panel) => void;
