import { attributeOf, createReader } from "./workbook/markup.ts";

/** More elements than any picture has that people or their programs draw; a page takes about a second for them. */
const most = 200_000;
const deepest = 1000;

/** Only drawings that use their parts again, or texts that bring some, can come to more than they hold. */
const repeats = /<([\w.-]+:)?use\b|<!ENTITY/;
/** A text that stands for elements, or hides what is used. */
const hidden = /<!ENTITY[^>]*[<&]/;

/** What is drawn with an element that has a name, or with the whole picture. */
interface Part {
  own: number;
  within: Part[];
  uses: string[];
  total?: number;
}

/** Whether the parts of an SVG picture use each other so often that it never gets drawn. */
export function isEndless(svg: string): boolean {
  if (!repeats.test(svg)) return false;
  if (hidden.test(svg)) return true;
  const all: Part = { own: 0, within: [], uses: [] };
  const named = new Map<string, Part>();
  const around = [all];
  const read = createReader({
    open(name, attributes) {
      let part = around.at(-1)!;
      part.own++;
      const id = attributeOf(attributes, "id");
      if (id !== undefined) {
        const inner: Part = { own: 1, within: [], uses: [] };
        part.within.push(inner);
        if (!named.has(id)) named.set(id, inner);
        part = inner;
      }
      if (name === "use")
        part.uses.push(attributeOf(attributes, "href") ?? attributeOf(attributes, ":href") ?? "");
      around.push(part);
    },
    close() {
      if (around.length > 1) around.pop();
    },
  });
  try {
    read(svg);
  } catch {
    return false; // not well formed: no browser draws it
  }

  const totalOf = (part: Part, depth: number): number => {
    if (depth > deepest) return most + 1;
    if (part.total !== undefined) return part.total;
    part.total = 0; // browsers leave out what would use itself
    let total = part.own;
    for (const inner of part.within) total += totalOf(inner, depth + 1);
    for (const used of part.uses) {
      if (used.includes("&")) return most + 1;
      const inner = named.get(used.replace(/^#/, ""));
      if (inner) total += totalOf(inner, depth + 1);
    }
    part.total = total;
    return total;
  };
  return totalOf(all, 0) > most;
}

/** Browsers give a drawing without a size that of a stamp, and never look at how detailed it is. */
const readable = { least: 1000, most: 4000 };

/** The same SVG picture with a size, where it says only its proportions. */
export function sized(svg: string): string {
  const [root = ""] = /<(?:[\w.-]+:)?svg\b(?:[^<>"']|"[^<"]*"|'[^<']*')*>/.exec(svg) ?? [];
  const own = /\s(?:width|height)\s*=\s*(?:"\s*[\d.][^"%]*"|'\s*[\d.][^'%]*')/;
  const [, box = ""] = /\sviewBox\s*=\s*["']([^"']*)["']/.exec(root) ?? [];
  const [, , width = 0, height = 0] = box
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  if (own.test(root) || !(width > 0 && height > 0)) return svg;
  const longer = Math.max(width, height);
  const scale = Math.min(readable.most, Math.max(readable.least, longer)) / longer;
  const bare = root.replace(/\s(?:width|height)\s*=\s*(?:"[^"]*"|'[^']*')/g, "");
  const size = ` width="${Math.round(width * scale)}" height="${Math.round(height * scale)}"`;
  return svg.replace(root, () => bare.replace(/svg\b/, (name) => name + size));
}
