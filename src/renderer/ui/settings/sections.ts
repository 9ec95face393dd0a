/*
 * Lists the pages of the settings and maps the name of a section to the page that shows it. The
 * page ids are taken from the list itself, so the map can only name pages that exist.
 */
import type { IconName } from "../kit/Icon.tsx";

/**
 * "as const" keeps each id a literal, which PageId is built from, while "satisfies" still checks
 * the icons. A plain type annotation would widen the ids to string.
 */
export const pages = [
  { id: "general", title: "通用", icon: "gear" },
  { id: "computer", title: "电脑", icon: "monitor" },
  { id: "permissions", title: "权限", icon: "shield" },
  { id: "vault", title: "保险库", icon: "lock" },
  { id: "usage", title: "用量与账单", icon: "chart" },
  { id: "about", title: "关于", icon: "info" },
] as const satisfies { id: string; title: string; icon: IconName }[];

/** What this computer alone decides, with no gateway joined. */
export const ownPages: readonly PageId[] = ["general", "about"];

export type PageId = (typeof pages)[number]["id"];

/** The page of every section that links and buttons lead to. */
const homes: Record<string, PageId> = {
  general: "general",
  "computer-page": "computer",
  account: "general",
  appearance: "general",
  notify: "general",
  bot: "general",
  place: "computer",
  "this-mac": "computer",
  devices: "computer",
  computer: "computer",
  backups: "computer",
  connection: "general",
  permissions: "permissions",
  review: "permissions",
  tools: "permissions",
  "rules-ask": "permissions",
  "rules-allow": "permissions",
  vault: "vault",
  usage: "usage",
  about: "about",
  updates: "about",
};

/**
 * Only the map's own keys count. A plain lookup of "constructor" would find what every object
 * inherits and return a function as the page.
 */
export const homeOf = (section?: string): PageId | undefined =>
  section !== undefined && Object.hasOwn(homes, section) ? homes[section] : undefined;
