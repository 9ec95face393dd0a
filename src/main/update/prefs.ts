/*
 * Keeps the update preferences in update.json under the data folder; where reading yields nothing,
 * a fresh set with a new id is stored before it is returned, so that later reads can find the same
 * id.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { UpdateState } from "../../shared/records.ts";
import { readStored, writeSettings } from "../disk.ts";

interface UpdatePrefs extends Pick<UpdateState, "channel" | "auto"> {
  /** Made once per installation. */
  id: string;
}

const understand = (content: Buffer): UpdatePrefs | null => {
  const stored = JSON.parse(content.toString());
  // Without an id the whole content is refused, its channel and auto included.
  if (typeof stored?.id !== "string" || !stored.id) return null;
  // Other values fall back singly: a channel "x" becomes stable, and only a literal false turns
  // auto off.
  return {
    id: stored.id,
    channel: stored.channel === "beta" ? "beta" : "stable",
    auto: stored.auto !== false,
  };
};

export const writePrefs = (data: string, prefs: UpdatePrefs): void =>
  writeSettings(join(data, "update.json"), prefs, "更新");

export function readPrefs(data: string): UpdatePrefs {
  const tell = (error: Error) => console.error("[update] preferences unreadable", error.message);
  const stored = readStored(join(data, "update.json"), understand, tell);
  if (stored) return stored;
  const fresh: UpdatePrefs = { id: randomUUID(), channel: "stable", auto: true };
  writePrefs(data, fresh);
  return fresh;
}
