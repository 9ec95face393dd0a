import { base64 } from "../../app/model/attachments.ts";

/** A file's bytes, and what they say they are. */
export interface FileBytes {
  name: string;
  mimeType: string;
  base64: string;
}

/** The bytes behind an address that the page can read, as base64. */
export async function dataBase64(address: string): Promise<string> {
  if (address.startsWith("data:")) return address.slice(address.indexOf(",") + 1);
  const answer = await fetch(address);
  if (!answer.ok) throw new Error("读不出来");
  return base64(new Uint8Array(await answer.arrayBuffer()));
}

const signs: [type: string, ending: string, sign: RegExp][] = [
  ["image/png", "png", /^\x89PNG/],
  ["image/jpeg", "jpg", /^\xff\xd8\xff/],
  ["image/gif", "gif", /^GIF8/],
  ["image/webp", "webp", /^RIFF.{4}WEBP/s],
  ["image/bmp", "bmp", /^BM/],
  ["image/heic", "heic", /^.{4}ftyp(?:hei|hev|mif1|msf1)/s],
  ["image/avif", "avif", /^.{4}ftypavi/s],
  ["video/quicktime", "mov", /^.{4}ftypqt/s],
  ["video/mp4", "mp4", /^.{4}ftyp/s],
  ["video/webm", "webm", /^\x1a\x45\xdf\xa3/],
];

const sameEnding: Readonly<Record<string, RegExp>> = {
  jpg: /^jpe?g$/i,
  heic: /^hei[cf]$/i,
  mp4: /^m(?:p4|4v)$/i,
};

/** A picture or video under a name that ends as its bytes want it, whatever it was called. */
export function fileOf(name: string, content: string, otherwise: string): FileBytes {
  const start = atob(content.slice(0, 32));
  const [mimeType, ending] = signs.find(([, , sign]) => sign.test(start)) ?? [otherwise];
  const own = /\.([^.]*)$/.exec(name)?.[1] ?? "";
  if (!ending || own.toLowerCase() === ending || sameEnding[ending]?.test(own)) {
    return { name, mimeType, base64: content };
  }
  return { name: `${name.replace(/\.[^.]*$/, "")}.${ending}`, mimeType, base64: content };
}
