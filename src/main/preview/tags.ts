interface Tag {
  name: string;
  /** By name in lower case; those without a value are left out. */
  attributes: Record<string, string>;
  /** Where what follows the tag begins. */
  end: number;
}

/** The opening tags of these names. One pass, however broken the page is: it comes from anywhere. */
export function* tags(html: string, names: string): Generator<Tag> {
  const opening = new RegExp(`<(${names})(?=[\\s/>])`, "gi");
  const part = /[\s/]*(?:(>)|([^\s"'<>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+)))?|.)/suy;
  for (let tag = opening.exec(html); tag; tag = opening.exec(html)) {
    const attributes: Record<string, string> = {};
    part.lastIndex = opening.lastIndex;
    let end = opening.lastIndex;
    for (let found = part.exec(html); found; found = part.exec(html)) {
      end = part.lastIndex;
      const [, closing, name, ...values] = found;
      const value = values.find((one) => one !== undefined);
      if (name && value !== undefined) attributes[name.toLowerCase()] = value;
      if (closing) break;
    }
    yield { name: (tag[1] ?? "").toLowerCase(), attributes, end };
    opening.lastIndex = end;
  }
}

const named: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " " };

/** A text of a page as people read it, on one line. */
export const plainText = (html: string): string =>
  html
    .replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(amp|lt|gt|quot|apos|nbsp));/gi, (_, hex, decimal, name) => {
      if (name) return named[name.toLowerCase()] ?? "";
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
      return code <= 0x10ffff ? String.fromCodePoint(code) : "";
    })
    .replace(/\s+/g, " ")
    .trim();
