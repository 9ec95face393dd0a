import { cloudService } from "./defaults.ts";
import { shape, written } from "./read.ts";

const readCredentials = shape({
  bootstrapToken: written,
  token: written,
  password: written,
  expiresAtMs: (value) => (typeof value === "number" ? value : undefined),
});

/** Where a setup code leads, and the credentials that it brings. */
export type SetupInfo = { url: string } & ReturnType<typeof readCredentials>;

/** The names that the cloud service has had before. */
const retiredHosts = ["cloud.halvex.example"];
const currentHost = new URL(cloudService).host;

const address = (text: string): URL | null => (URL.canParse(text) ? new URL(text) : null);

const decoded = (text: string): string => {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
};

/** Takes a code out of the link in which it travels. */
export function peel(input: string): string {
  const text = input.trim();
  const link =
    /^halvexbot:\/\/setup\?code=(.*)$/is.exec(text) ?? /^vezuzido:\/\/\S*?[?&]code=([^&\s]*)/i.exec(text);
  return link ? decoded(link[1] ?? "").trim() : text;
}

/** Parts a combined code, "hx1:<setup>:<grant>", of which the setup may be empty; any other is a setup. */
export function unwrap(code: string): { setup: string; grant?: string } {
  const peeled = peel(code);
  const [, setup, grant] = /^hx1:(.*):([^:]*)$/s.exec(peeled) ?? [];
  return setup === undefined ? { setup: peeled } : { setup, grant };
}

function readObject(json: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(json);
    return typeof value === "object" ? (value as Record<string, unknown> | null) : null;
  } catch {
    return null;
  }
}

function fromBase64(text: string): string {
  try {
    const bytes = atob(text.replaceAll("-", "+").replaceAll("_", "/"));
    return new TextDecoder().decode(Uint8Array.from(bytes, (sign) => sign.charCodeAt(0)));
  } catch {
    return "";
  }
}

function urlOf({ url, host, port, tls }: Record<string, unknown>): string | null {
  if (typeof url === "string") return url;
  if (typeof host !== "string") return null;
  return `${tls === false ? "ws" : "wss"}://${host}${typeof port === "number" ? `:${port}` : ""}`;
}

/** Reads a setup code, JSON or its base64; null when it is none or has run out. `secure` judges the address. */
export function parseSetup(input: string, now: number): SetupInfo | null {
  const text = peel(input).replace(/^[a-z]{2}-pair:\/\//i, "");
  const payload = readObject(text) ?? readObject(fromBase64(text));
  const url = payload && urlOf(payload);
  if (!payload || url === null) return null;
  const credentials = readCredentials(payload);
  const { expiresAtMs = now } = credentials;
  return expiresAtMs < now ? null : { url, ...credentials };
}

/** Text on the clipboard that is worth offering as a code. */
export function looksLikeCode(text: string, now: number): boolean {
  if (text.length > 8000) return false;
  const peeled = peel(text);
  return (
    /^hx1:\S*:\S+$/.test(peeled) ||
    (/^(halvexbot|vezuzido):\/\//i.test(text) && parseSetup(peeled, now) !== null)
  );
}

/** A host name, as `URL` writes it, that never leaves this computer. */
export const isLoopback = (hostname: string): boolean =>
  /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(hostname);

/** An address within the person's own network. */
export const isPrivate = (hostname: string): boolean =>
  /^(10|172\.(1[6-9]|2\d|3[01])|192\.168)(\.\d+)+$/.test(hostname);

/** A gateway's address that may be joined: encrypted, or within this computer or its own network. */
export function secure(url: string): boolean {
  const { protocol, hostname } = address(url) ?? {};
  if (protocol === "wss:") return true;
  return protocol === "ws:" && hostname !== undefined && (isLoopback(hostname) || isPrivate(hostname));
}

const canonicalHost = (host: string): string =>
  retiredHosts.includes(host.toLowerCase()) ? currentHost : host;

/** The address under the name that the cloud service has today. */
export function canonical(raw: string): string {
  const url = address(raw);
  if (!url || !retiredHosts.includes(url.hostname)) return raw;
  url.hostname = currentHost;
  return raw.endsWith("/") ? url.href : url.href.replace(/\/$/, "");
}

/** The cloud service that stands behind an address, which a person may have typed. */
export function cloudOrigin(raw: string | undefined): string | null {
  const text = raw?.trim();
  if (!text) return null;
  const bare = !/^[a-z]+:\/\//i.test(text);
  const url = address(bare ? `https://${text}` : text);
  if (!url) return null;
  const local = isLoopback(url.hostname);
  if (!local && !url.hostname.includes(".")) return null;
  const plain = local && (bare || !/^(https|wss):$/.test(url.protocol));
  return `${plain ? "http" : "https"}://${canonicalHost(url.host)}`;
}
