import { canonical, isLoopback } from "./setup.ts";

/** The address under the cloud service's name of today; null for what is none. */
export const addressOf = (text: string | undefined): URL | null =>
  text !== undefined && URL.canParse(canonical(text)) ? new URL(canonical(text)) : null;

/** An HTTP address in WebSocket form. */
export function toSocket(text: string | undefined): string | null {
  const url = addressOf(text);
  if (!url) return null;
  const plain = url.protocol === "http:" || url.protocol === "ws:";
  return url.href.replace(/^[^:]+:/, plain ? "ws:" : "wss:").replace(/\/$/, "");
}

/** The HTTP side of a gateway. */
export function httpOrigin(gateway: string): string {
  const { protocol, host } = new URL(canonical(gateway));
  return `${protocol === "ws:" ? "http" : "https"}://${host}`;
}

/** Where credentials may travel: encrypted, or within this computer. */
export const guarded = ({ protocol, hostname }: URL): boolean =>
  protocol === "https:" || (protocol === "http:" && isLoopback(hostname));

/** A part of the path is missing or leads upwards, as it would with an id like "..": it is another address then. */
export const astray = (path: string): boolean => /^[^?]*\/\.{0,2}(?:[/?]|$)/.test(path);

/** Where a path leads on an origin; null when it leads off it, as "//elsewhere" does. */
export function onOrigin(origin: string, path: string): URL | null {
  const url = URL.canParse(path, origin) ? new URL(path, origin) : null;
  return url?.origin === new URL(origin).origin ? url : null;
}
