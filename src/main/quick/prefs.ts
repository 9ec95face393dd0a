import { join } from "node:path";
import type { QuickPrefs } from "../../shared/records.ts";
import { readStored, writeSettings } from "../disk.ts";

const defaults: QuickPrefs = { enabled: true, shortcut: "Alt+Space", background: false, tray: true };

/** Takes from a change what is a preference of the right kind. */
export function withChange(prefs: QuickPrefs, change: unknown): QuickPrefs {
  const given = Object(change) as Record<string, unknown>;
  const laid = Object.entries(prefs).map(([key, value]) => [
    key,
    typeof given[key] === typeof value ? given[key] : value,
  ]);
  return Object.fromEntries(laid) as unknown as QuickPrefs;
}

export function readPrefs(data: string): QuickPrefs {
  const understand = (content: Buffer) => withChange(defaults, JSON.parse(content.toString()));
  const tell = (error: Error) => console.error("[quick] preferences unreadable", error.message);
  return readStored(join(data, "quick.json"), understand, tell) ?? defaults;
}

export const writePrefs = (data: string, prefs: QuickPrefs): void =>
  writeSettings(join(data, "quick.json"), prefs, "快速对话");
