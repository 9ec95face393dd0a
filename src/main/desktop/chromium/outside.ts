import { bytesWithin, type Fetch } from "../../net/fetch.ts";
import type { PageAnswer, PageRequest } from "./browser.ts";

/** The proxy that this system's environment names for an http or https address, as "PROXY host:port" or "DIRECT". */
export function environmentProxy(address: string, environment = process.env): string {
  const { protocol, hostname, port } = new URL(address);
  const read = (name: string) => environment[name.toLowerCase()] || environment[name] || "";
  const spared = read("NO_PROXY")
    .split(/[\s,]+/)
    .map((entry) => entry.replace(/^\*?\./, "").toLowerCase())
    .some((entry) => {
      const [host, only] = entry.split(/:(?=\d+$)/);
      return entry === "*" || (host && `.${hostname}`.endsWith(`.${host}`) && (!only || only === port));
    });
  const proxy = read(protocol === "https:" ? "HTTPS_PROXY" : "HTTP_PROXY") || read("ALL_PROXY");
  if (spared || !proxy) return "DIRECT";
  const url = new URL(proxy.includes("://") ? proxy : `http://${proxy}`);
  if (url.protocol !== "http:" && url.protocol !== "https:") return "DIRECT";
  const word = url.protocol === "https:" ? "HTTPS" : "PROXY";
  return `${word} ${url.hostname}:${url.port || (word === "HTTPS" ? 443 : 80)}`;
}

const kept = [
  "content-type",
  "content-range",
  "accept-ranges",
  "cache-control",
  "access-control-allow-origin",
];

/** How many bytes a page may have of one address. */
const most = 64 * 1024 * 1024;

/** A picture, film or sound of the web that a page shows; a page gets nothing else from there. */
export async function fetchOutside(
  fetch: Fetch,
  { url, method, headers, use }: PageRequest,
): Promise<PageAnswer | null> {
  if (!/^https?:$/.test(url.protocol) || method !== "GET" || !["Image", "Media"].includes(use)) return null;
  const range = headers.Range ?? headers.range;
  const response = await fetch(url.href, {
    headers: { accept: headers.Accept ?? "*/*", ...(range && { range }) },
    signal: AbortSignal.timeout(60_000),
  });
  const body = await bytesWithin(response, most);
  if (!body) return null;
  const said = kept.flatMap((name) => {
    const value = response.headers.get(name);
    return value === null ? [] : [[name, value]];
  });
  return { status: response.status, headers: Object.fromEntries(said), body };
}
