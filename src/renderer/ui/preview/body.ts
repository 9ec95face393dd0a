import type { Host } from "../../../shared/channels.ts";
import type { Conversion } from "../../../shared/records.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import type { PreviewSource } from "../../app/model/preview.ts";
import { decodeText } from "../../app/surroundings/decode.ts";
import { ends } from "../message/names.ts";
import { type Table, tableOf } from "./columns.ts";
import { parseCsv } from "./csv.ts";
import { firstOfText, openSheets } from "./first.ts";

export interface SheetBody {
  name: string;
  table: Table;
  /** Brings all rows, where the table has only the first ones; again when there is more to tell of them. */
  whole?(): AsyncIterable<Table>;
}

/** What of a file can be drawn. */
export type Body =
  | { kind: "sheets"; sheets: readonly SheetBody[] }
  | { kind: "markdown" | "lines"; text: string }
  | { kind: "pdf"; address: string }
  | { kind: "html"; html: string }
  | { kind: "none" };

const none: Body = { kind: "none" };

const markdown = ends("md markdown");
const tabbed = ends("tsv");
const table = ends("csv tsv");
const pdf = ends("pdf");
const office = ends("doc docx rtf odt xlsx xlsm");
const workbook = ends("xlsx xlsm");
/** So many letters of Markdown can be laid out while the person waits; a longer text shows as it is written. */
const mostMarkdown = 250_000;
/** At the head of a Markdown file, as skills have them: Markdown would take the last for a heading. */
const settings = /^---[^\S\n]*\r?\n([\s\S]{0,20000}?)\r?\n---[^\S\n]*(?:\r?\n|$)/;
/** Only the system's own preview knows them. */
const looked = ends("ppt pptx key pages numbers xls odp ods mp4 mov m4a mp3 wav heic tif tiff zip");

const separatorOf = (name: string): string => (tabbed(name) ? "\t" : ",");

/** The body of a source that needs no fetching. */
export function givenBody({ name, rows, text }: PreviewSource): Body | undefined {
  if (rows) return { kind: "sheets", sheets: [{ name, table: tableOf(rows) }] };
  return text === undefined ? undefined : textBody(name, text);
}

function textBody(name: string, written: string): Body {
  const text = written.replaceAll("\r\n", "\n");
  if (table(name)) return { kind: "sheets", sheets: [{ name, table: parseCsv(text, separatorOf(name)) }] };
  if (!markdown(name) || text.length > mostMarkdown) return { kind: "lines", text };
  return { kind: "markdown", text: text.replace(settings, "```yaml\n$1\n```\n") };
}

/** The body of a file that was fetched: of a large table its first rows, so that they stand at once. */
export async function readBody(name: string, base64: string, host: Pick<Host, "convert">): Promise<Body> {
  if (workbook(name)) {
    const sheets = await openSheets(base64).catch(() => []);
    return sheets.length > 0 ? { kind: "sheets", sheets } : none;
  }
  const first = table(name) && firstOfText(base64, separatorOf(name));
  if (first) {
    async function* whole() {
      yield parseCsv(decodeText(fromBase64(base64)), separatorOf(name));
    }
    return { kind: "sheets", sheets: [{ name, table: first, whole }] };
  }
  if (pdf(name)) return pdfBody(fromBase64(base64));
  if (looked(name)) return none;
  if (!office(name)) return textBody(name, decodeText(fromBase64(base64)));
  const converted = await host.convert(name, base64).catch((): Conversion => ({ kind: "none" }));
  return converted.kind === "html" ? converted : none;
}

/** The browser's viewer knows no better help for what is no PDF document than to load the whole page again. */
function pdfBody(bytes: Uint8Array<ArrayBuffer>): Body {
  const beginning = new TextDecoder("latin1").decode(bytes.subarray(0, 1024));
  if (!beginning.includes("%PDF-")) return none;
  return { kind: "pdf", address: URL.createObjectURL(new Blob([bytes], { type: "application/pdf" })) };
}
