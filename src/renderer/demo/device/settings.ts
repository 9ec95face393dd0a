/*
 * Holds two sets of preferences in memory and writes only the first to storage. The local settings
 * are read once when the members are made, and setLocal writes them back whole; the quick panel's
 * go back to their defaults with each new host.
 */
import { defaultLocal } from "../../../shared/defaults.ts";
import { storedLocal, withLocalChange } from "../../../shared/local.ts";
import { jsonRecord } from "../../../shared/read.ts";
import type { LocalSettings, QuickPrefs } from "../../../shared/records.ts";
import type { Members } from "../desk.ts";

const place = "halvex.demo.local";

type Storage = Pick<globalThis.Storage, "getItem" | "setItem">;

const alwaysRead = [{ id: "com.alibaba.DingTalkMac", name: "钉钉" }];

function readLocal(storage: Storage): LocalSettings {
  const text = storage.getItem(place);
  const stored = text === null ? {} : jsonRecord(text);
  // With nothing stored, the empty record still passes through storedLocal with the seeded
  // readApps; a stored readApps wins because it is spread later. Text that gives no record falls
  // back to defaultLocal, without the seed.
  return stored ? storedLocal({ readApps: alwaysRead, ...stored }) : defaultLocal;
}

/** What the Bots may do on this Mac, kept over a reload, and the quick panel's preferences. */
export function settingsMembers(storage: Storage): Members<"local" | "setLocal" | "quick" | "setQuick"> {
  let local = readLocal(storage);
  let quick: QuickPrefs = { enabled: true, shortcut: "Alt+Space", background: false, tray: true };
  return {
    local: () => local,
    setLocal(change) {
      local = withLocalChange(local, change);
      storage.setItem(place, JSON.stringify(local));
      return local;
    },
    quick: () => quick,
    setQuick(change) {
      quick = { ...quick, ...change };
      return quick;
    },
  };
}
