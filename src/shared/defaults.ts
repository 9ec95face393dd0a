import type { LocalSettings } from "./records.ts";

/** Where the cloud service lives until a setup code or an address names another place. */
export const cloudService = "https://halvex.example";

/** Who knows the icons of the web's sites. */
export const faviconService = (host: string, size: number): string =>
  `https://www.google.com/s2/favicons?domain=${host}&sz=${size}`;

/** What the Bots may do on this computer until the person says otherwise. */
export const defaultLocal: LocalSettings = {
  execution: "ask",
  egress: false,
  review: true,
  channels: {
    calendar: true,
    reminders: true,
    notes: false,
    obsidian: false,
    meeting: true,
    location: false,
    messages: false,
    mail: false,
    shell: false,
    screen: true,
    vault: true,
  },
  rules: { ask: [], allow: [] },
  tools: {},
  readApps: [],
};
