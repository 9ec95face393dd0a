import { SaxesParser } from "saxes";
import { type Member, membersOf } from "./archive.ts";
import { type Attributes, type Part, SharedTexts, SheetRows } from "./parts.ts";

export interface WorkbookSheet {
  name: string;
  rows: string[][];
}

/** Unpacks what a zip archive has deflated. */
export type Inflate = (packed: Uint8Array) => AsyncIterable<Uint8Array>;

const manySheets = 12;

/**
 * The first sheets of an Excel workbook with the texts of their cells, as the file holds them. Fails when a part
 * unpacks to more than `most` bytes, or the cells hold more text.
 */
export async function readWorkbook(
  bytes: Uint8Array,
  inflate: Inflate,
  most = 64 * 1024 * 1024,
): Promise<WorkbookSheet[]> {
  const members = membersOf(bytes);
  const read = async <P extends Part>(name: string, part: P): Promise<P> => {
    const member = members.get(name);
    if (member) await parse(member, inflate, part, most);
    return part;
  };

  const listed: { name: string; relation: string }[] = [];
  const targets = new Map<string, string>();
  await read("xl/workbook.xml", {
    open(name, attributes) {
      if (name === "sheet") listed.push({ name: attributes.name ?? "表", relation: relationOf(attributes) });
    },
  });
  await read("xl/_rels/workbook.xml.rels", {
    open(name, { Id = "", Target = "" }) {
      if (name === "Relationship") targets.set(Id, Target);
    },
  });
  const { texts } = await read("xl/sharedStrings.xml", new SharedTexts());

  const sheets: WorkbookSheet[] = [];
  const room = { left: most };
  for (const { name, relation } of listed.slice(0, manySheets)) {
    const target = targets.get(relation) ?? "";
    const member = target.startsWith("/") ? target.slice(1) : `xl/${target.replace(/^\.\//, "")}`;
    sheets.push({ name, rows: (await read(member, new SheetRows(texts, room))).finish() });
  }
  return sheets;
}

const relationOf = (attributes: Attributes): string =>
  Object.entries(attributes).find(([name]) => name.endsWith(":id"))?.[1] ?? "";

/** No table program nests its elements further; each level costs the parser a good deal. */
const deepest = 256;

/** Leads a part through its member, until it ends or the part has enough. */
async function parse(
  { packed, deflated }: Member,
  inflate: Inflate,
  part: Part,
  most: number,
): Promise<void> {
  const parser = new SaxesParser();
  parser.on("error", () => {}); // reads on
  let depth = 0;
  parser.on("opentag", ({ name, attributes }) => {
    if (++depth > deepest) throw new Error("too deep");
    part.open(local(name), attributes);
  });
  parser.on("closetag", ({ name }) => {
    depth--;
    part.close?.(local(name));
  });
  if (part.text) {
    parser.on("text", (text) => part.text?.(text));
    parser.on("cdata", (text) => part.text?.(text));
  }
  const decoder = new TextDecoder();
  let size = 0;
  for await (const piece of deflated ? inflate(packed) : [packed]) {
    size += piece.length;
    if (size > most) throw new Error("too large");
    parser.write(decoder.decode(piece, { stream: true }));
    if (part.enough) return;
  }
  parser.close();
}

const local = (name: string): string => name.slice(name.indexOf(":") + 1);
