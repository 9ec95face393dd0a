import type { OnPanel } from "../app/panel.ts";

export interface ChatProps {
  onPanel: OnPanel;
  /** Given in the narrow layout, where it leads back to the list of chats. */
  onBack?(): void;
  /** In a window of its own. */
  solo?: boolean;
}

/** The conversation of the selected chat; it stays while the person goes from one chat to the next. */
export function Chat(_: ChatProps) {
  return <main />;
}
