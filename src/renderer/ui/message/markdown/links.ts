import { colors, type Look } from "../../../app/model/looks.ts";

const parsed = (address: string): URL | undefined => (URL.canParse(address) ? new URL(address) : undefined);

/** The host of an address as people name it; empty where there is none. */
export const hostOf = (address: string): string => parsed(address)?.hostname.replace(/^www\./, "") ?? "";

/** Where the shell serves the icon of the address's site; a page without the shell has none. */
export function faviconOf(address: string): string | undefined {
  const host = parsed(address)?.hostname;
  return host && "halvex" in globalThis ? `halvex-favicon://${host.toLowerCase()}/` : undefined;
}

const bareForm = (address: string): string =>
  address
    .replace(/^https?:\/\//i, "")
    .replace(/^www\./i, "")
    .replace(/\/$/, "")
    .toLowerCase();

/** Whether a link shows nothing but its own address. */
export const bare = (address: string, content: unknown): boolean =>
  typeof content === "string" &&
  /^(?:https?:\/\/|www\.)/i.test(content.trim()) &&
  bareForm(content.trim()) === bareForm(address);

const countries = "au|br|hk|id|in|jp|kr|mo|mx|my|nz|ph|sg|th|tr|tw|uk|za";
const endings = `(?:com|cn|net|org|gov|edu|io|ai|app|dev|co|me)|(?:com|co|net|org|gov|edu|ac)\\.(?:${countries})`;

/** Scripts whose letters pass for Latin ones. */
const alike = "\\p{Script=Cyrillic}\\p{Script=Greek}\\p{Script=Armenian}\\p{Script=Cherokee}";
const feigned = new RegExp(`[${alike}]`, "u");

/** Among letters that are written from the right they bring the parts of a host into another order. */
const ordering = /[\u061c\u200f]/;

/** The host that some words name, with or without what stands before it; a file's name is none. */
const namedHost = new RegExp(
  "https?://([\\p{L}\\p{N}\\p{M}.-]+)|" +
    `(?<![\\w@.-])(www\\.[a-z\\d${alike}.-]+|(?:[a-z\\d${alike}-]+\\.)+(?:${endings})(?![\\w-]|\\.\\w))`,
  "iu",
);

/** The host to which a link leads whose words name another one, or seem to; empty for an honest link. */
export function strayHost(address: string, words: string): string {
  const [, written, short = written] =
    namedHost.exec(words.normalize("NFKC").replace(/。(?=[a-z])/gi, ".")) ?? [];
  const host = hostOf(address);
  if (ordering.test(words) || (short !== undefined && feigned.test(short))) return host;
  const meant = short === undefined ? host : hostOf(`https://${short}`);
  return host === meant || (meant !== "" && host.endsWith(`.${meant}`)) ? "" : host;
}

/** A part of a path in readable letters; signs that turn or break a line could pass it off as another address. */
function decoded(segment: string): string {
  try {
    const words = decodeURIComponent(segment);
    return /[\p{C}\p{Zl}\p{Zp}]/u.test(words) ? segment : words;
  } catch {
    return segment;
  }
}

/** Two Chinese letters are a word, and so they are with a number; two Latin ones, or a number, say nothing. */
const isReadable = (segment: string): boolean =>
  /[^\p{ASCII}]/u.test(segment) || (segment.length > 2 && !/\d/.test(segment));

/** An address in few words: its host, and of its path what can be read. */
export function shortUrl(address: string): string {
  const url = parsed(address);
  if (!url) return address;
  const segments = url.pathname.split("/").filter(Boolean).map(decoded);
  if (/(?:^|\.)(?:x|twitter)\.com$/.test(url.hostname)) {
    const [profile = ""] = segments;
    return /^\w{1,15}$/.test(profile) ? `${url.hostname}/${profile}` : url.hostname;
  }
  // A host of one's own has many sites, told apart by their ports.
  return [url.host, ...segments.filter(isReadable)].join("/");
}

/** The colour of a Bot's name in a text; nothing leaves the text's own. */
export function mentionColor({ photo, color }: Look): string | undefined {
  if (photo || color === "ink" || color === "slate" || color === "snow") return undefined;
  const dark = color === "amber" || color === "lime";
  return dark ? `color-mix(in srgb, ${colors[color]} 78%, black)` : colors[color];
}

/** An address that a text may lead to or show; empty for one that would run something. */
export function safeAddress(address: string): string {
  const scheme = /^([^/?#:]*):/.exec(address)?.[1];
  if (scheme === undefined || /^(?:https?|mailto|ircs?|xmpp)$/i.test(scheme)) return address;
  return address.startsWith("halvexbot://") ? address : "";
}
