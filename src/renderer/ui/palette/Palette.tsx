import type { OnPanel } from "../app/panel.ts";

export interface PaletteProps {
  onPanel: OnPanel;
  onClose(): void;
}

/** Finds Bots, actions, settings and messages. */
export function Palette(_: PaletteProps) {
  return null;
}
