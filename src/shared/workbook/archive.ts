/** A file of an archive, as it is stored there. */
export interface Member {
  packed: Uint8Array;
  deflated: boolean;
}

const entrySign = 0x02014b50;
const endSign = 0x06054b50;
const elsewhere = 0xffffffff;

/** The files of a zip archive by their names in small letters; fails when the bytes are none. */
export function membersOf(bytes: Uint8Array): Map<string, Member> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const names = new TextDecoder();
  const members = new Map<string, Member>();
  const end = endOf(view);
  let at = view.getUint32(end + 16, true);
  // What is too large for its field stands in a record of its own, and what leads there just before the end.
  if (at === elsewhere) at = large(view, large(view, end - 12) + 48);
  while (at < end && view.getUint32(at, true) === entrySign) {
    const name = at + 46;
    const extra = name + view.getUint16(at + 28, true);
    const comment = extra + view.getUint16(at + 30, true);
    const place = placeOf(view, at, extra, comment);
    const start = place.at + 30 + view.getUint16(place.at + 26, true) + view.getUint16(place.at + 28, true);
    members.set(names.decode(bytes.subarray(name, extra)).toLowerCase(), {
      packed: bytes.subarray(start, start + place.size),
      deflated: view.getUint16(at + 10, true) === 8,
    });
    at = comment + view.getUint16(at + 32, true);
  }
  return members;
}

/** The archive's last record, behind which only a comment may follow. */
function endOf(view: DataView): number {
  const last = view.byteLength - 22;
  for (let at = last; at >= Math.max(0, last - 0xffff); at--)
    if (view.getUint32(at, true) === endSign) return at;
  throw new Error("not an archive");
}

/** Where an entry's file lies; what is too large for its field stands behind the name. */
function placeOf(view: DataView, entry: number, from: number, to: number): { at: number; size: number } {
  const fields = [24, 20, 42].map((field) => view.getUint32(entry + field, true));
  for (let field = from; field + 4 <= to; field += 4 + view.getUint16(field + 2, true)) {
    if (view.getUint16(field, true) !== 1) continue;
    let next = field + 4;
    for (const [index, value] of fields.entries())
      if (value === elsewhere) {
        fields[index] = large(view, next);
        next += 8;
      }
    break;
  }
  const [, size = 0, at = 0] = fields;
  return { at, size };
}

const large = (view: DataView, at: number): number => Number(view.getBigUint64(at, true));
