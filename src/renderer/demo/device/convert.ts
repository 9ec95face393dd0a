import type { Conversion } from "../../../shared/records.ts";
import { sheetTexts } from "../../../shared/workbook/csv.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import { inflate } from "../../app/surroundings/inflate.ts";

/** Reads workbooks as the shell does. The Mac's converter of documents is missing here. */
export async function convert(name: string, content: string): Promise<Conversion> {
  if (!/\.xls[xm]$/i.test(name)) return { kind: "none" };
  const { readWorkbook } = await import("../../../shared/workbook/workbook.ts");
  return { kind: "sheets", sheets: sheetTexts(await readWorkbook(fromBase64(content), inflate)) };
}
