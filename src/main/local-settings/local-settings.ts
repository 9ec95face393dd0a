import { join } from "node:path";
import { storedLocal, withLocalChange } from "../../shared/local.ts";
import { isRecord } from "../../shared/read.ts";
import type { LocalChange, LocalSettings } from "../../shared/records.ts";
import { readStored, writeStored } from "../disk.ts";

/** What the person lets the Bots do on this computer. Every call reads the file, so that a change holds at once. */
export interface LocalStore {
  readLocal(): LocalSettings;
  writeLocal(change: LocalChange): LocalSettings;
}

function understand(content: Buffer): LocalSettings {
  const stored: unknown = JSON.parse(String(content));
  if (!isRecord(stored)) throw new Error("no record of settings");
  return storedLocal(stored);
}

export function openLocal(data: string): LocalStore {
  const path = join(data, "local.json");
  const tell = ({ message }: Error) => console.warn("[local] unreadable, set aside:", message);
  const readLocal = () => readStored(path, understand, tell) ?? storedLocal({});
  return {
    readLocal,
    writeLocal(change) {
      const settings = withLocalChange(readLocal(), change);
      writeStored(path, JSON.stringify(settings, null, 2));
      return settings;
    },
  };
}
