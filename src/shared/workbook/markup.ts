/** Hears the elements and texts of a document in their order. Elements go by their names without prefix. */
export interface Listener {
  /** The attributes come as they are written. */
  open(name: string, attributes: string): void;
  close?(name: string): void;
  /** One text may come in parts. */
  text?(text: string): void;
}

const [exclamation, quote, apostrophe, slash, colon, greater, question] = [33, 34, 39, 47, 58, 62, 63];
const white = (sign: number): boolean => sign <= 32;

/** What is no element: how it begins and ends. */
const asides: readonly [begin: string, end: string][] = [
  ["<![CDATA[", "]]>"],
  ["<!--", "-->"],
  ["<?", "?>"],
  ["<!", ">"],
];

/** Table programs write no longer text or tag; one without end would be read again with each piece. */
export const longest = 2 ** 18;

/** Takes a document piece by piece. What is not well formed is passed over. */
export function createReader(heard: Listener): (piece: string) => void {
  let rest = "";
  return (piece) => {
    const source = rest + piece;
    let at = 0;
    for (let begin = source.indexOf("<"); begin >= 0; begin = source.indexOf("<", at)) {
      if (begin > at) heard.text?.(plain(source.slice(at, begin)));
      at = begin;
      const end = tell(source, begin, heard);
      if (end < 0) break;
      at = end;
    }
    rest = source.slice(at);
    if (rest.length > longest) throw new Error("too large");
  };
}

/** Tells what begins here; answers where it ends, or -1 when the piece ends before. */
function tell(source: string, begin: number, heard: Listener): number {
  const sign = source.charCodeAt(begin + 1);
  if (sign === exclamation || sign === question) return tellAside(source, begin, heard);
  const closing = sign === slash;
  const end = tagEnd(source, begin);
  if (end < 0) return -1;
  let from = begin + (closing ? 2 : 1);
  let to = from;
  for (; to < end; to++) {
    const sign = source.charCodeAt(to);
    if (sign === colon) from = to + 1;
    else if (white(sign) || sign === slash) break;
  }
  const name = source.slice(from, to);
  if (!closing) heard.open(name, source.slice(to, end));
  if (closing || source.charCodeAt(end - 1) === slash) heard.close?.(name);
  return end + 1;
}

function tellAside(source: string, at: number, heard: Listener): number {
  const [opens, closes] = asides.find(([sign]) => source.startsWith(sign, at))!;
  const end = source.indexOf(closes, at + opens.length);
  if (end < 0) return -1;
  if (closes === "]]>") heard.text?.(source.slice(at + opens.length, end));
  return end + closes.length;
}

/** Where a tag ends: no sign within quotes ends it. */
function tagEnd(source: string, begin: number): number {
  for (let at = begin + 1; at < source.length; at++) {
    const sign = source.charCodeAt(at);
    if (sign === greater) return at;
    if (sign !== quote && sign !== apostrophe) continue;
    at = source.indexOf(sign === quote ? '"' : "'", at + 1);
    if (at < 0) return -1;
  }
  return -1;
}

/** One of the attributes of an element. A name that begins with a colon is asked for under any prefix. */
export function attributeOf(attributes: string, name: string): string | undefined {
  for (let at = 0, is = attributes.indexOf("="); is >= 0; is = attributes.indexOf("=", at)) {
    let end = is;
    while (end > at && white(attributes.charCodeAt(end - 1))) end--;
    let open = is + 1;
    while (white(attributes.charCodeAt(open))) open++;
    const close = attributes.indexOf(attributes[open] ?? "", open + 1);
    if (close <= open) return undefined;
    const begin = end - name.length;
    const whole = name.startsWith(":") || white(attributes.charCodeAt(begin - 1));
    if (whole && begin >= at && attributes.startsWith(name, begin))
      return plain(attributes.slice(open + 1, close));
    at = close + 1;
  }
  return undefined;
}

const names = new Map([
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["quot", '"'],
  ["apos", "'"],
]);

/** A text as it is meant, with its references followed; one to an unknown name stays. */
const plain = (text: string): string =>
  text.includes("&") || text.includes("\r")
    ? text
        .replace(/\r\n?/g, "\n")
        .replace(/&(?:#(\d+)|#[xX]([\da-fA-F]+)|(\w+));/g, (written, decimal, hex, name) =>
          name
            ? (names.get(name) ?? written)
            : String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal)),
        )
    : text;
