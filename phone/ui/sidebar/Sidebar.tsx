import type { OnPanel } from "../app/panel.ts";

/** The list of chats. */
export function Sidebar(_: { onPanel: OnPanel; onOpen(id: string): void }) {
  return null;
}
