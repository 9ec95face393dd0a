const marks: [encoding: string, sign: number[]][] = [
  ["utf-16le", [0xff, 0xfe]],
  ["utf-16be", [0xfe, 0xff]],
];

/** The words of a text file: in UTF-8 as nearly always, or in what Chinese table programs still write. */
export function decodeText(bytes: Uint8Array): string {
  const marked = marks.find(([, sign]) => sign.every((byte, index) => bytes[index] === byte));
  if (marked) return new TextDecoder(marked[0]).decode(bytes);
  for (const encoding of ["utf-8", "gb18030"])
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // the next one
    }
  return new TextDecoder().decode(bytes);
}

const style = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
<base target="_blank">
<style>
html { background: white; color: #111 }
body { margin: 40px 56px; font: 15px/1.6 -apple-system, "PingFang SC", sans-serif; overflow-wrap: break-word }
img { max-width: 100% }
table { border-collapse: collapse }
td, th { border: 0.5px solid #ccc; padding: 4px 8px }
</style>`;

/** A document as a page of paper, which loads nothing from outside and leads nowhere. */
export function paper(html: string): string {
  const head = /<head\b[^>]*>/i.exec(html);
  const at = head ? head.index + head[0].length : 0;
  return `${html.slice(0, at)}${style}${html.slice(at)}`;
}
