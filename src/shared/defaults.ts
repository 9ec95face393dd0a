import type { LocalSettings } from "./records.ts";

/** Where the cloud service lives until a setup code or an address names another place. */
export const cloudService = "https://halvex.example";

/** Further addresses of the same service, for when the first one can't be reached. */
export const cloudMirrors: readonly string[] = [];

/** The product's own pages, such as its terms. */
export const productSite = "https://halvex.example";

/** Where apps are made that let a Bot into other chat services. */
export const slackApi = "https://api.slack.com";
export const discordPortal = "https://discord.com/developers";

/** Knows the icons of the web's sites, and is reached from China too. */
export const faviconService = (host: string, size: number): string =>
  `https://t3.gstatic.cn/faviconV2?client=SOCIAL&type=FAVICON&fallback_opts=TYPE,SIZE,URL&url=https://${host}&size=${size}`;

/** Draws the maps of the cards, tile by tile: "/<zoom>/<column>/<row>.png". */
export const tileService = "https://tile.openstreetmap.org";

/** Where a place, or the way to it, opens in the person's browser. */
export const mapsSite = "https://www.google.com";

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
