import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { UpdateState } from "../../shared/records.ts";
import { readStored, writeStored } from "../disk.ts";

export interface UpdatePrefs extends Pick<UpdateState, "channel" | "auto"> {
  /** Made once per installation. */
  id: string;
}

const understand = (content: Buffer): UpdatePrefs | null => {
  const stored = JSON.parse(content.toString());
  if (typeof stored?.id !== "string" || !stored.id) return null;
  return {
    id: stored.id,
    channel: stored.channel === "beta" ? "beta" : "stable",
    auto: stored.auto !== false,
  };
};

export function writePrefs(data: string, prefs: UpdatePrefs): void {
  try {
    writeStored(join(data, "update.json"), JSON.stringify(prefs, null, 2));
  } catch (error) {
    console.error(`更新的设置没有记下来：${(error as Error).message}。`);
  }
}

export function readPrefs(data: string): UpdatePrefs {
  const tell = (error: Error) => console.error("[update] preferences unreadable", error.message);
  const stored = readStored(join(data, "update.json"), understand, tell);
  if (stored) return stored;
  const fresh: UpdatePrefs = { id: randomUUID(), channel: "stable", auto: true };
  writePrefs(data, fresh);
  return fresh;
}
