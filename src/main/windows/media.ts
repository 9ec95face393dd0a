import { storableName } from "../../shared/file-name.ts";
import type { Spot } from "../desktop/desktop.ts";
import { bytesWithin, type Fetch } from "../net/fetch.ts";

interface Media {
  type: string;
  bytes: Uint8Array;
}

const most = 1024 * 1024 * 1024;

const extensions = new Map(
  Object.entries({
    "image/png": "png",
    "image/jpeg": "jpg",
    "image/gif": "gif",
    "image/webp": "webp",
    "image/svg+xml": "svg",
    "image/bmp": "bmp",
    "image/avif": "avif",
    "image/heic": "heic",
    "video/mp4": "mp4",
    "video/quicktime": "mov",
    "video/webm": "webm",
  }),
);

function inData(address: string): Media | null {
  const comma = address.indexOf(",");
  if (!/^data:/i.test(address) || comma < 0) return null;
  const [type, ...marks] = address.slice("data:".length, comma).split(";");
  const text = address
    .slice(comma + 1)
    .replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  const bytes = Buffer.from(text, marks.at(-1) === "base64" ? "base64" : "latin1");
  return { type: type || "application/octet-stream", bytes };
}

/** The picture or video at an address that a page shows; null when there is nothing to have. */
export async function mediaAt(
  { source, read }: Pick<Spot, "source" | "read">,
  fetch: Fetch,
): Promise<Media | null> {
  if (/^blob:/i.test(source)) return inData(await read(source));
  if (!/^https?:/i.test(source)) return inData(source);
  const response = await fetch(source);
  if (!response.ok) return null;
  const type = response.headers.get("content-type")?.split(";")[0]?.trim() ?? "";
  const bytes = await bytesWithin(response, most);
  return bytes && { type, bytes };
}

/** The name to propose for a file: what the page calls it, if that can be one. */
export function proposedName({ media, alt, title }: Pick<Spot, "media" | "alt" | "title">, type: string) {
  const called = alt.trim() || title.trim();
  const video = media === "video";
  const fits = called && called.length <= 120 && !/\s{2}/.test(called);
  const base = (fits && storableName(called)) || (video ? "视频" : "图片");
  // Under any other ending, which the page chose, it would be opened as something else.
  if (/\.(?:png|jpe?g|gif|webp|svg|bmp|avif|hei[cf]|ico|tiff?|mp4|m4v|mov|webm|ogv)$/i.test(base))
    return base;
  return `${base}.${extensions.get(type) ?? (video ? "mp4" : "png")}`;
}
