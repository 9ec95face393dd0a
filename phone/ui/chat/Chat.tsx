import type { OnPanel } from "../app/panel.ts";

/** The open chat. */
export function Chat(_: { onPanel: OnPanel; onBack?(): void }) {
  return null;
}
