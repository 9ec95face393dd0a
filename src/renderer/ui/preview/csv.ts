import { mostColumns, narrowest, type Table, widened } from "./columns.ts";

const [quote, lineFeed, carriageReturn] = [34, 10, 13];
/** More letters than fit into the widest column, even if each is a doubled quote. */
const telling = 100;

/** The table in a text, by default without the rows that hold nothing. Only where they begin is found at once. */
export function parseCsv(text: string, separator = ",", everyRow = false): Table {
  const separates = separator.charCodeAt(0);
  const widths: number[] = [];
  let begins = new Uint32Array(1024);
  let count = 0;
  let columns = 0;
  for (let at = 0; at < text.length; ) {
    const begin = at;
    let filled = everyRow;
    let column = 0;
    for (let more = true; more; column++) {
      const to = cellEnd(text, at, separates);
      filled ||= to > at && cellIn(text, at, Math.min(to, at + telling)) !== "";
      if (column < mostColumns) widths[column] = widthWith(widths[column] ?? narrowest, text, at, to);
      more = goesOn(text, to, separates);
      at = to + 1;
    }
    if (text.charCodeAt(at - 1) === carriageReturn && text.charCodeAt(at) === lineFeed) at++;
    if (!filled) continue;
    columns = Math.max(columns, column);
    if (count === begins.length) {
      const longer = new Uint32Array(2 * count);
      longer.set(begins);
      begins = longer;
    }
    begins[count++] = begin;
  }
  return {
    count,
    widths: widths.slice(0, columns),
    row(index, most = mostColumns) {
      const cells: string[] = [];
      for (let at = begins[index]!, more = true; more && cells.length < most; ) {
        const to = cellEnd(text, at, separates);
        cells.push(cellIn(text, at, to));
        more = goesOn(text, to, separates);
        at = to + 1;
      }
      return cells;
    },
  };
}

/** Where the cell ends that begins here: at a separator, the end of its line or that of the text. */
function cellEnd(text: string, from: number, separates: number): number {
  let at = text.charCodeAt(from) === quote ? closing(text, from, text.length) + 1 : from;
  for (; at < text.length; at++) {
    const sign = text.charCodeAt(at);
    if (sign === separates || sign === lineFeed || sign === carriageReturn) return at;
  }
  return text.length;
}

/** Whether the row has another cell; a separator at the very end of the text begins none. */
const goesOn = (text: string, to: number, separates: number): boolean =>
  to + 1 < text.length && text.charCodeAt(to) === separates;

/** Where the quotes that open here close; a doubled one is part of what they hold. */
function closing(text: string, open: number, end: number): number {
  for (let at = open + 1; at < end; at++)
    if (text.charCodeAt(at) === quote && text.charCodeAt(++at) !== quote) return at - 1;
  return end;
}

function cellIn(text: string, from: number, to: number): string {
  if (text.charCodeAt(from) !== quote) return text.slice(from, to);
  const close = closing(text, from, to);
  return text.slice(from + 1, close).replaceAll('""', '"') + text.slice(close + 1, to);
}

/** The width of a column that holds this cell too. */
function widthWith(known: number, text: string, from: number, to: number): number {
  const quoted = text.charCodeAt(from) === quote;
  const edge = quoted && text.charCodeAt(to - 1) === quote ? 1 : 0;
  const width = widened(known, text, from + edge, to - edge);
  // Without its doubled quotes it may be narrower.
  return quoted && width > known ? widened(known, cellIn(text, from, Math.min(to, from + telling))) : width;
}
