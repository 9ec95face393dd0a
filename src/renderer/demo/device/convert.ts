import type { Conversion } from "../../../shared/records.ts";
import { fromBase64 } from "../../app/model/attachments.ts";

async function* inflate(packed: Uint8Array): AsyncGenerator<Uint8Array> {
  const unpacked = new Blob([packed.slice()]).stream().pipeThrough(new DecompressionStream("deflate-raw"));
  const reader = unpacked.getReader();
  for (let next = await reader.read(); next.value; next = await reader.read()) yield next.value;
}

/** Reads workbooks as the shell does. The Mac's converter of documents is missing here. */
export async function convert(name: string, content: string): Promise<Conversion> {
  if (!/\.xls[xm]$/i.test(name)) return { kind: "none" };
  const { readWorkbook } = await import("../../../shared/workbook/workbook.ts");
  return { kind: "sheets", sheets: await readWorkbook(fromBase64(content), inflate) };
}
