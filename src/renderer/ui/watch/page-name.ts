import { strayHost } from "../message/markdown/links.ts";
import type { BrowserPage } from "./steps.ts";

/**
 * Whose page it is, and what it calls itself. That may be the address of another one; and of a page that belongs to
 * nobody, as any site can write one, it would be all that one sees.
 */
export function pageName({ url, title }: BrowserPage): { site: string; title: string } {
  const site = URL.canParse(url) ? new URL(url).host : "";
  if (!site) return { site: "没有网址的页面", title: "" };
  return { site, title: strayHost(url, title) ? "" : title };
}
