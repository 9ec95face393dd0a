import { defaultLocal } from "../../../shared/defaults.ts";
import { isRecord, jsonRecord, list, record } from "../../../shared/read.ts";
import type { LocalSettings, QuickPrefs } from "../../../shared/records.ts";
import type { Members } from "../desk.ts";

const place = "halvex.demo.local";

type Storage = Pick<globalThis.Storage, "getItem" | "setItem">;

function readLocal(storage: Storage): LocalSettings {
  const text = storage.getItem(place);
  const stored = text === null ? {} : jsonRecord(text);
  if (!stored) return defaultLocal;
  const rules = record(stored.rules);
  return {
    ...defaultLocal,
    ...(stored as Partial<LocalSettings>),
    channels: { ...defaultLocal.channels, ...(record(stored.channels) as LocalSettings["channels"]) },
    rules: { ask: list(rules.ask) as string[], allow: list(rules.allow) as string[] },
    tools: record(stored.tools) as LocalSettings["tools"],
    readApps: Array.isArray(stored.readApps)
      ? stored.readApps.filter(isRecord).map(({ id, name }) => ({ id: String(id), name: String(name) }))
      : [{ id: "com.alibaba.DingTalkMac", name: "钉钉" }],
  };
}

/** What the Bots may do on this Mac, kept over a reload, and the quick panel's preferences. */
export function settingsMembers(storage: Storage): Members<"local" | "setLocal" | "quick" | "setQuick"> {
  let local = readLocal(storage);
  let quick: QuickPrefs = { enabled: true, shortcut: "Alt+Space", background: false, tray: true };
  return {
    local: () => local,
    setLocal(change) {
      const tools = Object.entries({ ...local.tools, ...change.tools }).filter(([, mode]) => mode);
      local = {
        ...local,
        ...change,
        channels: { ...local.channels, ...change.channels },
        rules: { ...local.rules, ...change.rules },
        tools: Object.fromEntries(tools) as LocalSettings["tools"],
      };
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
