import { copyOf } from "./copying.ts";

/** A table as other programs take it: as it is drawn, without what belongs to this page alone. */
export function tableHtml(drawn: Element): string {
  const range = document.createRange();
  range.selectNode(drawn);
  return copyOf(range).html;
}

const plain = (rows: readonly string[][]): string => rows.map((row) => row.join("\t")).join("\n");

/** Puts a table on the clipboard for spreadsheets and for texts; where only text is taken, as that. */
export async function copyTable(html: string, rows: readonly string[][]): Promise<void> {
  const text = plain(rows);
  try {
    const both = { "text/html": html, "text/plain": text };
    const forms = Object.entries(both).map(([type, words]) => [type, new Blob([words], { type })]);
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(forms))]);
  } catch {
    await navigator.clipboard.writeText(text);
  }
}
