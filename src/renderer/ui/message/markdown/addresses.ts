import { letterBefore } from "./letters.ts";

export interface Address {
  from: number;
  to: number;
  href: string;
}

// An address ends where Chinese punctuation begins; its host holds no Chinese at all.
const letter = String.raw`[^\s<>[\]\u2018-\u201d\u2026\u3000-\u303f\uff01-\uff0f\uff1a-\uff1f\uff3b-\uff3d\uff5b-\uff65]`;
/** Square brackets belong to it in pairs: what closes one that stood before it ends the words of a link. */
const inside = String.raw`(?:${letter}|\[${letter}*\])*(?:\[${letter}*)?`;
const web = new RegExp(
  String.raw`(?:https?:\/\/(?:[\w.~%+:-]+@)?|www\.)[a-z\d_-]+(?:\.[a-z\d_-]+)*(?::\d+)?(?:[/?#]${inside})?`,
  "iy",
);

const longest = 2000;
/** Behind "](" stands where a link leads, which is not shown. */
const begun = String.raw`(?:(?<!\]\(<?)https?:\/{0,2}|(?<![\w/])www\.)[\w.~%+:@-]*(?:[/?#]${inside})?`;
const atEnd = new RegExp(String.raw`(?:${begun}|(?<![\w/])(?:h|ht|htt|https?))$`, "i");

/** Where the web address begins that may go on behind the end of a text. */
export function openAddress(text: string): number | undefined {
  const from = Math.max(0, text.length - longest);
  const at = text.slice(from).search(atEnd);
  return at < 0 ? undefined : from + at;
}

/** The web address that stands bare in a text. */
export function webAddressAt(text: string, at: number): Address | undefined {
  if (/[a-z\d]/i.test(letterBefore(text, at))) return undefined;
  web.lastIndex = at;
  const found = web.exec(text)?.[0];
  if (!found) return undefined;
  const address = trimmed(found);
  if (/^www\.[^.]*$/i.test(address) || /:\/\/$/.test(address)) return undefined;
  return { from: at, to: at + address.length, href: /^www/i.test(address) ? `http://${address}` : address };
}

/** Punctuation at the end belongs to the sentence, and so does a bracket that was opened before the address. */
function trimmed(address: string): string {
  let end = address.length;
  let extra = address.split(")").length - address.split("(").length;
  for (;;) {
    const last = address[end - 1]!;
    if (last === ")" && extra > 0) extra--;
    else if (!"?!.,:;*_~'\"".includes(last)) return address.slice(0, end);
    end--;
  }
}

const mailbox = /[\w.+-]{1,64}$/;
const domain = /@[a-z\d-]+(?:\.[a-z\d-]+)*\.[a-z][a-z\d-]*[a-z\d]/iy;

/** The mail address around the sign at this place; it begins at `start` or later. */
export function mailAddressAt(text: string, at: number, start: number): Address | undefined {
  const name = mailbox.exec(text.slice(Math.max(start, at - 64), at))?.[0];
  if (!name) return undefined;
  domain.lastIndex = at;
  const host = domain.exec(text)?.[0];
  if (!host) return undefined;
  return { from: at - name.length, to: at + host.length, href: `mailto:${name}${host}` };
}
