import type { Clock } from "../../shared/clock.ts";
import type { LinkPreview } from "../../shared/records.ts";
import type { Dial } from "../net/dial.ts";
import { createFetch } from "../net/fetch.ts";
import { insideText, isInside, openWeb } from "../net/web.ts";
import { decodeHtml, head, parse, secureAddress } from "./web-page.ts";

const patience = 8_000;
const most = 300;
const failureLasts = 60_000;

/** Sites give a program less than a browser. */
export const userAgent =
  "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0 Safari/537.36";

const headers = {
  accept: "text/html,application/xhtml+xml",
  "accept-language": "zh-CN,zh;q=0.9,en;q=0.8",
  "user-agent": userAgent,
};

/** Answers what a web page says of itself; each address is asked once. */
export function createPreview(dial: Dial, clock: Clock): (address: string) => Promise<LinkPreview> {
  const fetch = createFetch(openWeb(dial));
  const known = new Map<string, Promise<LinkPreview>>();

  async function look(address: string): Promise<LinkPreview> {
    const { protocol, hostname } = new URL(address);
    if (!/^https?:$/.test(protocol) || isInside(hostname)) throw new Error(insideText);
    const response = await fetch(address, { headers, signal: AbortSignal.timeout(patience) });
    const url = response.url || address;
    const type = response.headers.get("content-type") ?? "";
    if (!response.ok || !type.includes("html")) {
      await response.body?.cancel();
      const icon = secureAddress("/favicon.ico", url);
      return { url, ...(icon && { icon }) };
    }
    return { url, ...parse(decodeHtml(await head(response.body), type), url) };
  }

  return function linkPreview(address) {
    const before = known.get(address);
    if (before) return before;
    const looked = look(address);
    known.set(address, looked);
    if (known.size > most) known.delete(known.keys().next().value ?? "");
    looked.catch(() =>
      clock.after(failureLasts, () => {
        if (known.get(address) === looked) known.delete(address);
      }),
    );
    return looked;
  };
}
