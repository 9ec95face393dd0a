const marks: [encoding: string, sign: number[]][] = [
  ["utf-16le", [0xff, 0xfe]],
  ["utf-16be", [0xfe, 0xff]],
];

const pieceLength = 2 ** 16;

/** Piece by piece, for whose room the browser has at hand: in one go a large text takes ten times as long. */
function decodedAs(encoding: string, bytes: Uint8Array, fatal = false): string {
  const decoder = new TextDecoder(encoding, { fatal });
  let text = "";
  for (let at = 0; at < bytes.length; at += pieceLength)
    text += decoder.decode(bytes.subarray(at, at + pieceLength), { stream: true });
  // A text that was cut off may end within a letter.
  return fatal ? text : text + decoder.decode();
}

/**
 * The words of a text file: in UTF-8 as nearly always, or in what Chinese table programs still write. Bytes that are
 * neither are read as far as they can be; `strict` refuses them.
 */
export function decodeText(bytes: Uint8Array, strict = false): string {
  const marked = marks.find(([, sign]) => sign.every((byte, index) => bytes[index] === byte));
  if (marked) return decodedAs(marked[0], bytes);
  for (const encoding of ["utf-8", "gb18030"])
    try {
      return decodedAs(encoding, bytes, true);
    } catch {
      // the next one
    }
  return decodedAs("utf-8", bytes, strict);
}
