import { utf8 } from "./bytes.ts";

export type Colour = readonly [red: number, green: number, blue: number];

const checks = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1;
  return value;
});

const whole = (value: number) => [value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255];

function chunk(name: string, data: ArrayLike<number>): number[] {
  const body = [...utf8(name), ...Array.from(data)];
  const sum = body.reduce((value, byte) => checks[(value ^ byte) & 255]! ^ (value >>> 8), 0xffffffff);
  return [...whole(data.length), ...body, ...whole((sum ^ 0xffffffff) >>> 0)];
}

/** The rows as they stand, in the wrapping that the format asks for. */
function unpacked(rows: Uint8Array): number[] {
  const out = [0x78, 0x01];
  for (let from = 0; from < rows.length; from += 0xffff) {
    const block = rows.subarray(from, from + 0xffff);
    const { length } = block;
    const last = from + length === rows.length ? 1 : 0;
    out.push(last, length & 255, length >>> 8, ~length & 255, (~length >>> 8) & 255);
    for (const byte of block) out.push(byte);
  }
  let low = 1;
  let high = 0;
  for (const byte of rows) {
    low = (low + byte) % 65_521;
    high = (high + low) % 65_521;
  }
  return [...out, ...whole(((high << 16) | low) >>> 0)];
}

/** A PNG picture in four colours; `paint` tells which one a pixel has. */
export function picture(
  width: number,
  height: number,
  colours: readonly [Colour, Colour, Colour, Colour],
  paint: (x: number, y: number) => 0 | 1 | 2 | 3,
): Uint8Array<ArrayBuffer> {
  const line = Math.ceil(width / 4) + 1;
  const rows = new Uint8Array(line * height);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) rows[y * line + 1 + (x >> 2)]! |= paint(x, y) << (6 - 2 * (x & 3));
  return Uint8Array.from([
    ...[0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a],
    ...chunk("IHDR", [...whole(width), ...whole(height), 2, 3, 0, 0, 0]),
    ...chunk("PLTE", colours.flat()),
    ...chunk("IDAT", unpacked(rows)),
    ...chunk("IEND", []),
  ]);
}

/** Hue in degrees, saturation and lightness from 0 to 1. */
export function colour(hue: number, saturation: number, lightness: number): Colour {
  const channel = (shift: number) => {
    const place = (shift + hue / 30) % 12;
    const reach = saturation * Math.min(lightness, 1 - lightness);
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  };
  return [channel(0), channel(8), channel(4)];
}
