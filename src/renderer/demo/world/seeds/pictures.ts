/*
 * Draws the demo's pictures by computing each pixel: `picture` gets a size, a palette and a
 * function that answers with a place in that palette.
 */
import { type Colour, colour, picture } from "../picture.ts";

const white: Colour = [255, 255, 255];

/** A chart of five bars. */
export function bars(values: readonly number[], bar: Colour, ground: Colour): Uint8Array<ArrayBuffer> {
  const foot = 260;
  return picture(480, 300, [ground, bar, [120, 124, 132], white], (x, y) => {
    if (y >= foot && y < foot + 2 && x >= 30 && x < 450) return 2;
    const place = x - 50;
    // Eleven pixels for each unit: 14 gives a bar 154 high, from row 106 to 259. Above 23 a bar
    // would run off the top. Slots without a value count as 0 and stay bare.
    const height = (values[Math.floor(place / 85)] ?? 0) * 11;
    return place >= 0 && place % 85 < 50 && y < foot && y >= foot - height ? 1 : 0;
  });
}

/**
 * Every call with the same name gets the same array, so a caller that writes into it changes the
 * picture for the others.
 */
const drawn = new Map<string, Uint8Array<ArrayBuffer>>();

/** Notes on a whiteboard; each name has its own steady colours. */
export function whiteboard(name: string): Uint8Array<ArrayBuffer> {
  const board = drawn.get(name) ?? draw(name);
  drawn.set(name, board);
  return board;
}

function draw(name: string): Uint8Array<ArrayBuffer> {
  const sum = [...name].reduce((total, letter) => total + letter.charCodeAt(0), 0);
  // A sum of 100 gives 6700 % 360 = 220, and the second note colour then lies at 265.
  const hue = (sum * 67) % 360;
  const board: Colour = [248, 248, 246];
  const ink: Colour = [96, 98, 104];
  const notes = [colour(hue, 0.8, 0.8), colour((hue + 45) % 360, 0.8, 0.84)] as const;
  return picture(600, 800, [board, ink, ...notes], (x, y) => {
    const column = Math.floor((x - 40) / 180);
    const row = Math.floor((y - 60) / 180);
    const [left, top] = [(x - 40) % 180, (y - 60) % 180];
    // Leaves one of the four places in each column bare; the sum decides which.
    const empty = (sum + column * 5 + row * 3) % 4 === 0;
    if (x < 40 || y < 60 || column > 2 || row > 3 || left >= 150 || top >= 150 || empty) return 0;
    // Lines of writing end at 130, 113, 96 or 79, so that they look uneven.
    const end = 130 - 17 * ((column + row + Math.floor(top / 26)) % 4);
    const written = left > 18 && left < end && top > 22 && top < 110 && top % 26 < 4;
    return written ? 1 : (column + row) % 2 === 0 ? 2 : 3;
  });
}
