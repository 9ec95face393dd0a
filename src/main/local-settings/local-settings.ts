import { join } from "node:path";
import { storedLocal, withLocalChange } from "../../shared/local.ts";
import { isRecord } from "../../shared/read.ts";
import type { LocalChange, LocalSettings } from "../../shared/records.ts";
import { readStored, writeStored } from "../disk.ts";
import { forAccount, forbidden } from "./allowances.ts";

/** What the person lets the Bots do on this computer. Every call reads the file, so that a change holds at once. */
export interface LocalStore {
  readLocal(): LocalSettings;
  writeLocal(change: LocalChange): LocalSettings;
}

export interface LocalFile extends LocalStore {
  /** Before anybody reads: where the file is damaged, nobody knows what was forbidden, so everything is. */
  checkLocal(): void;
  /** The Bots of this account are here now, and have what they were allowed. */
  serve(account: string): LocalSettings;
}

function understand(content: Buffer): LocalSettings {
  const stored: unknown = JSON.parse(String(content));
  if (!isRecord(stored)) throw new Error("no record of settings");
  return storedLocal(stored);
}

export function openLocal(data: string): LocalFile {
  const path = join(data, "local.json");
  const tell = ({ message }: Error) => console.warn("[local] unreadable, set aside:", message);
  const readLocal = () => readStored(path, understand, tell) ?? storedLocal({});
  const write = (settings: LocalSettings) => {
    writeStored(path, JSON.stringify(settings, null, 2));
    return settings;
  };
  return {
    readLocal,
    writeLocal: (change) => write(withLocalChange(forbidden(readLocal(), change), change)),
    checkLocal() {
      let damaged = false;
      readStored(path, understand, (error) => {
        damaged = true;
        tell(error);
      });
      if (!damaged) return;
      const settings = storedLocal({});
      const channels = Object.fromEntries(Object.keys(settings.channels).map((id) => [id, false]));
      try {
        write({ ...settings, channels, damaged: true });
      } catch (error) {
        tell(error as Error);
      }
    },
    serve(account) {
      const settings = readLocal();
      const next = forAccount(settings, account);
      return next === settings ? settings : write(next);
    },
  };
}
