import type { OnPanel } from "../app/panel.ts";

export interface SidebarProps {
  onPanel: OnPanel;
  /** The person opened an entry: the narrow layout leaves the list. */
  onOpen?(): void;
}

/** The left column of the main window: every Bot and room, as the person has arranged them. */
export function Sidebar(_: SidebarProps) {
  return null;
}
