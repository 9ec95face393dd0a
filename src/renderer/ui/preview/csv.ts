const [quote, lineFeed, carriageReturn] = [34, 10, 13];

/** The rows of a table in text, without those that hold nothing. */
export function parseCsv(text: string, separator = ","): string[][] {
  const separates = separator.charCodeAt(0);
  const rows: string[][] = [];
  let row: string[] = [];
  let at = 0;
  while (at < text.length) {
    let cell = "";
    if (text.charCodeAt(at) === quote) [cell, at] = quotedFrom(text, at + 1);
    const from = at;
    let sign = text.charCodeAt(at);
    while (at < text.length && sign !== separates && sign !== lineFeed && sign !== carriageReturn)
      sign = text.charCodeAt(++at);
    row.push(cell + text.slice(from, at));
    at++;
    if (sign === separates && at < text.length) continue;
    if (sign === carriageReturn && text.charCodeAt(at) === lineFeed) at++;
    if (row.some(Boolean)) rows.push(row);
    row = [];
  }
  return rows;
}

/** What stands between quotes, where a doubled one is part of it, and where the text goes on. */
function quotedFrom(text: string, from: number): [string, number] {
  let cell = "";
  for (let at = from; ; ) {
    const end = text.indexOf('"', at);
    if (end < 0) return [cell + text.slice(at), text.length];
    cell += text.slice(at, end);
    if (text.charCodeAt(end + 1) !== quote) return [cell, end + 1];
    cell += '"';
    at = end + 2;
  }
}
