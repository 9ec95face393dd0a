/*
 * Builds a PNG file byte by byte, and turns hue, saturation and lightness into colours for it.
 * Pixels are packed into rows at two bits each, the rows are wrapped without compression, and each
 * part becomes a chunk with length and checksum.
 */
import { utf8 } from "./bytes.ts";

export type Colour = readonly [red: number, green: number, blue: number];

/**
 * The CRC-32 remainder of each byte value, so that `chunk` needs one lookup per byte.
 */
const checks = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1;
  return value;
});

/**
 * Highest byte first; the array keeps only the low eight bits of each item, so 300 gives 0, 0, 1,
 * 44.
 */
const word = (value: number) => Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value);

function joined(...parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(parts.reduce((total, { length }) => total + length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

function chunk(name: string, data: Uint8Array): Uint8Array {
  const body = joined(utf8(name), data);
  let sum = 0xffffffff;
  for (const byte of body) sum = checks[(sum ^ byte) & 255]! ^ (sum >>> 8);
  return joined(word(data.length), body, word(~sum));
}

/** The rows as they stand, in the wrapping that the format asks for. */
function unpacked(rows: Uint8Array): Uint8Array {
  const parts: Uint8Array[] = [Uint8Array.of(0x78, 0x01)];
  // A stored block holds at most 65,535 bytes: 70,000 become 65,535 and 4,465, and only the second
  // is flagged as last.
  for (let from = 0; from < rows.length; from += 0xffff) {
    const block = rows.subarray(from, from + 0xffff);
    const { length } = block;
    const last = from + length === rows.length ? 1 : 0;
    parts.push(Uint8Array.of(last, length, length >>> 8, ~length, ~length >>> 8), block);
  }
  let low = 1;
  let high = 0;
  for (const byte of rows) {
    low = (low + byte) % 65_521;
    high = (high + low) % 65_521;
  }
  return joined(...parts, word((high << 16) | low));
}

/** A PNG picture in four colours; `paint` tells which one a pixel has. */
export function picture(
  width: number,
  height: number,
  colours: readonly [Colour, Colour, Colour, Colour],
  paint: (x: number, y: number) => 0 | 1 | 2 | 3,
): Uint8Array<ArrayBuffer> {
  // The extra byte leads each row and stays 0, which means no filter.
  const line = Math.ceil(width / 4) + 1;
  const rows = new Uint8Array(line * height);
  // The leftmost pixel takes the highest bits: x = 5 goes into the second pixel byte, shifted by
  // 4.
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) rows[y * line + 1 + (x >> 2)]! |= paint(x, y) << (6 - 2 * (x & 3));
  return joined(
    Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a),
    chunk("IHDR", joined(word(width), word(height), Uint8Array.of(2, 3, 0, 0, 0))),
    chunk("PLTE", Uint8Array.from(colours.flat())),
    chunk("IDAT", unpacked(rows)),
    chunk("IEND", new Uint8Array()),
  );
}

/** Hue in degrees, saturation and lightness from 0 to 1. */
export function colour(hue: number, saturation: number, lightness: number): Colour {
  const channel = (shift: number) => {
    // Hue 0 at saturation 1 and lightness 0.5 gives 255, 0, 0.
    const place = (shift + hue / 30) % 12;
    const reach = saturation * Math.min(lightness, 1 - lightness);
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  };
  return [channel(0), channel(8), channel(4)];
}
