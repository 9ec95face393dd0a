// Filled shapes with soft gradients on a grid of 64, each picture a file of its own to the page.

const gradient = (id: string, from: string, to: string): string =>
  `<linearGradient id="${id}" x1="0" y1="0" x2="0" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`;

/**
 * All five gradients go into each picture, used or not, so that any shape can name its fill by id.
 * The ids here must match the url(#...) fills below, or the shape loses its colour.
 */
const colours =
  gradient("sun", "#ffd76a", "#f7a823") +
  gradient("moon", "#e3ecfb", "#a9c1ea") +
  gradient("white", "#fbfdff", "#cfdcec") +
  gradient("grey", "#cbd5e1", "#94a3b8") +
  gradient("bolt", "#ffd24d", "#f59e0b");

/**
 * Copies a part around the point cx, cy in equal steps of a full circle: a count of 8 gives 0, 45,
 * 90 and so on up to 315 degrees.
 */
const turn = (count: number, part: string, cx: number, cy: number): string =>
  Array.from(
    { length: count },
    (_, index) => `<g transform="rotate(${(index * 360) / count} ${cx} ${cy})">${part}</g>`,
  ).join("");

function sun(cx: number, cy: number, r: number): string {
  // One ray, pointing straight up, which turn then copies. It begins 4 units outside the rim and
  // grows with the radius: for r = 10 it starts 14 above the centre, and is 4.2 long and about 2.2
  // wide.
  const ray = `<path d="M${cx} ${cy - r - 4}v-${r * 0.42}" stroke="#f5ac2e" stroke-width="${r / 4.5}" stroke-linecap="round"/>`;
  return `${turn(8, ray, cx, cy)}<circle cx="${cx}" cy="${cy}" r="${r}" fill="url(#sun)" stroke="#f0a128" stroke-width=".6"/>`;
}

const moon = (x: number, y: number, scale: number): string =>
  `<path transform="translate(${x} ${y}) scale(${scale})" d="M17 1.5A16 16 0 1 0 31.5 21 13.2 13.2 0 0 1 17 1.5z" fill="url(#moon)" stroke="#93aedb" stroke-width=".8"/>`;

const cloudPath = "M14 36a10 10 0 0 1-1.4-19.9A14.5 14.5 0 0 1 40.4 12.6 11.8 11.8 0 0 1 42 36z";

/**
 * The scale works on the path before the shift, so x and y stay the place of its own origin, and
 * the outline gets thinner too. The shade is also the id of the gradient.
 */
const cloud = (x: number, y: number, scale = 1, shade: "white" | "grey" = "white"): string =>
  `<path transform="translate(${x} ${y}) scale(${scale})" d="${cloudPath}" fill="url(#${shade})" stroke="${shade === "white" ? "#b5c5d9" : "#7f8fa5"}" stroke-width=".7"/>`;

/**
 * Each second drop starts 4 lower, and each leans left by a third of its length: a length of 9
 * goes 3 left and 9 down.
 */
const fall = (xs: number[], y: number, length: number, width = 2.6): string =>
  xs
    .map(
      (x, index) =>
        `<path d="M${x} ${y + (index % 2) * 4}l-${length / 3} ${length}" stroke="#3b94ee" stroke-width="${width}" stroke-linecap="round"/>`,
    )
    .join("");

/**
 * Each stroke runs through the centre, so three of them, at 0, 120 and 240 degrees, make six arms.
 */
const flake = (cx: number, cy: number): string =>
  turn(
    3,
    `<path d="M${cx} ${cy - 4}v8" stroke="#7db9ee" stroke-width="1.7" stroke-linecap="round"/>`,
    cx,
    cy,
  );

const bolt = `<path d="M34.5 38l-8 12h6l-2.5 10 10-13.500h-6.500l4-8.500z" fill="url(#bolt)" stroke="#e08f08" stroke-width=".6" stroke-linejoin="round"/>`;

/**
 * The clip cuts the sun off at y = 44. With its centre at 42 and a radius of 11 it would otherwise
 * reach down to 53, through the ground line at 46.
 */
const horizon = (arrow: string): string =>
  `<clipPath id="up"><path d="M0 0h64v44H0z"/></clipPath><g clip-path="url(#up)">${sun(32, 42, 11)}</g>` +
  `<path d="M8 46h48" stroke="#94a3b8" stroke-width="2.6" stroke-linecap="round"/>` +
  `<path d="${arrow}" fill="none" stroke="#f08c1c" stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round"/>`;

/**
 * Each bar starts 3 further right and is 6 shorter, which keeps all three centred on x = 32: 14 to
 * 50, 17 to 47, 20 to 44.
 */
const haze = [44, 51, 58]
  .map(
    (y, index) =>
      `<path d="M${14 + index * 3} ${y}h${36 - index * 6}" stroke="#a3b1c4" stroke-width="2.8" stroke-linecap="round"/>`,
  )
  .join("");

/**
 * What comes later in a string is painted over what comes before, so the sun or moon must precede
 * its cloud. The entry cloudy has to stay, since weatherIcon falls back on it.
 */
const drawings = {
  "clear-day": sun(32, 32, 13),
  "clear-night": moon(14, 13, 1.15),
  cloudy: cloud(5, 14),
  overcast: cloud(18, 7, 0.78, "grey") + cloud(3, 18),
  "partly-cloudy-day": sun(24, 23, 10) + cloud(12, 21, 0.92),
  "partly-cloudy-night": moon(10, 6, 0.85) + cloud(12, 21, 0.92),
  "partly-cloudy-day-rain": sun(23, 18, 8.5) + cloud(12, 11, 0.9) + fall([26, 35, 44], 48, 7),
  "partly-cloudy-night-rain": moon(9, 3, 0.72) + cloud(12, 11, 0.9) + fall([26, 35, 44], 48, 7),
  drizzle: cloud(5, 5) + fall([24, 34, 44], 45, 4, 2.2),
  rain: cloud(5, 4) + fall([19, 28, 37, 46], 44, 10),
  sleet: cloud(5, 4) + fall([22, 42], 45, 9) + flake(31, 52),
  snow: cloud(5, 4) + flake(20, 48) + flake(32, 54) + flake(44, 48),
  fog: cloud(8, 3, 0.92) + haze,
  thunderstorms: cloud(5, 4, 1, "grey") + bolt,
  "thunderstorms-rain": cloud(5, 4, 1, "grey") + bolt + fall([20, 47], 44, 9),
  sunrise: horizon("M32 60v-8m-4 3.5 4-4 4 4"),
  sunset: horizon("M32 51v8m-4-3.5 4 4 4-4"),
};

export type PictureName = keyof typeof drawings;

/**
 * Finished addresses by the name asked for. Unknown names get entries of their own, and none is
 * ever dropped.
 */
const addresses = new Map<string, string>();

/** The address of a picture; clouds for a name that has none. */
export function weatherIcon(name: string): string {
  const known = addresses.get(name);
  if (known) return known;
  // A plain lookup would also find inherited members for a name such as "toString"; hasOwn sends
  // those to the clouds.
  const drawing = Object.hasOwn(drawings, name) ? drawings[name as PictureName] : drawings.cloudy;
  // The encoding is needed because a bare # in a colour or a url(#sun) would begin the fragment of
  // the address and cut the picture short.
  const address = `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" fill="none"><defs>${colours}</defs>${drawing}</svg>`,
  )}`;
  addresses.set(name, address);
  return address;
}
