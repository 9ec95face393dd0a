import type { LinkPreview } from "../../shared/records.ts";
import { plainText, tags } from "./tags.ts";

const most = 512 * 1024;
const declared = 4096;

/** The beginning of a page, up to the piece in which its head ends. */
export async function head(body: AsyncIterable<Uint8Array> | null): Promise<Uint8Array> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of body ?? []) {
    pieces.push(piece);
    size += piece.length;
    if (size >= most || /<\/head>/i.test(Buffer.from(piece).toString("latin1"))) break;
  }
  return Buffer.concat(pieces);
}

const marks: [encoding: string, bytes: number[]][] = [
  ["utf-8", [0xef, 0xbb, 0xbf]],
  ["utf-16le", [0xff, 0xfe]],
  ["utf-16be", [0xfe, 0xff]],
];

const charsetIn = (type = "") => /charset\s*=\s*["']?([^\s"';]+)/i.exec(type)?.[1];

function charsetOf(beginning: string): string | undefined {
  for (const { attributes } of tags(beginning, "meta")) {
    const charset = attributes.charset?.trim() || charsetIn(attributes.content);
    if (charset) return charset;
  }
  return undefined;
}

/** The text of a page in the encoding that it or its server names. */
export function decodeHtml(bytes: Uint8Array, contentType: string): string {
  const [marked] = marks.find(([, mark]) => mark.every((byte, at) => bytes[at] === byte)) ?? [];
  const beginning = Buffer.from(bytes.subarray(0, declared)).toString("latin1");
  try {
    return new TextDecoder(marked ?? charsetIn(contentType) ?? charsetOf(beginning)).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

/** An address as a page writes it; only encrypted ones are shown. */
export function secureAddress(text: string, page: string): string | undefined {
  const address = plainText(text);
  const url = URL.canParse(address, page) ? new URL(address, page) : null;
  return url?.protocol === "https:" ? url.href : undefined;
}

/** What a page says of itself to those who link to it. */
export function parse(html: string, page: string): Omit<LinkPreview, "url"> {
  const said = new Map<string, string>();
  let title: string | undefined;
  let icon: string | undefined;
  for (const { name, attributes, end } of tags(html, "meta|link|title")) {
    const { property, content, href, rel = "" } = attributes;
    const key = (property ?? attributes.name)?.toLowerCase();
    if (name === "meta" && key && content && !said.has(key)) said.set(key, plainText(content));
    if (name === "title") title ??= textUntil(html, end, /<\/title/gi);
    const kind = rel.toLowerCase();
    const fits = icon ? kind === "icon" : /(^|\s)(icon|apple-touch-icon)(\s|$)/.test(kind);
    if (name === "link" && href && fits) icon = href;
  }
  const first = (...keys: string[]) => keys.map((key) => said.get(key)).find(Boolean);
  const image = first("og:image", "og:image:url", "twitter:image", "twitter:image:src");
  return withoutGaps({
    title: first("og:title", "twitter:title") ?? title,
    description: first("og:description", "twitter:description", "description"),
    image: image && secureAddress(image, page),
    site: first("og:site_name"),
    icon: (icon && secureAddress(icon, page)) || secureAddress("/favicon.ico", page),
  });
}

function textUntil(html: string, start: number, closing: RegExp): string {
  closing.lastIndex = start;
  const end = closing.exec(html)?.index;
  return end === undefined ? "" : plainText(html.slice(start, end));
}

const withoutGaps = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value)) as T;
