import type { OnPanel } from "../app/panel.ts";

/** Searching, and going anywhere. */
export function Palette(_: { onPanel: OnPanel; onChat(id: string): void; onClose(): void }) {
  return null;
}
