import type { MenuItem } from "../desktop.ts";

/** What a browser has no place for, kept as plain data: whoever started the shell may read it and act on it. */
export interface Stage {
  menu: MenuItem[];
  trays: { title: string; tooltip: string; clicked(): void }[];
  /** The menu that popped up last. */
  popUp: MenuItem[];
  shortcuts: Record<string, () => void>;
  dock: { icon: string; badge: string; hidden: boolean };
  notices: { title: string; body: string; clicked(): void }[];
  /** The dialogs that wait for an answer: a path or null to save, true or false to a question. */
  dialogs: { kind: "save" | "question"; options: object; answer(value: unknown): void }[];
  /** What went to the person's own browser and to the file manager. */
  browsed: string[];
  revealed: string[];
  schemes: string[];
  opensAtLogin: boolean;
}

export const emptyStage = (): Stage => ({
  menu: [],
  trays: [],
  popUp: [],
  shortcuts: {},
  dock: { icon: "", badge: "", hidden: false },
  notices: [],
  dialogs: [],
  browsed: [],
  revealed: [],
  schemes: [],
  opensAtLogin: false,
});
