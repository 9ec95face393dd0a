import type { OnPanel } from "../app/panel.ts";

/** The settings. */
export function Settings(_: { focus?: string; onPanel: OnPanel; onClose(): void }) {
  return null;
}
