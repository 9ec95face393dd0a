import { record } from "../../../shared/read.ts";

/** What a Bot looks like: a pixel figure, or a photo on a coloured square. */
export interface Look {
  shape: Shape;
  color: Color;
  /** Base64 of a square JPEG picture. */
  photo?: string;
}

export const colors = {
  coral: "#FF7A59",
  amber: "#FFB020",
  lime: "#8CC63F",
  mint: "#2FC39A",
  sky: "#4EA3FF",
  indigo: "#5E63F0",
  violet: "#A06CF5",
  rose: "#FF6FA8",
  slate: "#7A8899",
  ink: "#23262F",
  snow: "#F4F4F6",
} as const;

export type Color = keyof typeof colors;
export const colorNames = Object.keys(colors) as Color[];

export const skin = "#F6E4D2";
export const scarf = "#E5484D";
export const ink = "#1B1D24";

/**
 * # body, o eye on it, s skin, e eye on it, d deep part, n nose or mouth, w highlight, r scarf, t its tail.
 * The avatars that the gateway keeps were drawn from these too: cells may be redrawn, names must stay.
 */
export const sprites = {
  pebble: [
    "............",
    "..##....##..",
    ".##########.",
    ".##########.",
    "###o####o###",
    "###o####o###",
    "####snns####",
    "####ssss####",
    ".##########.",
    "..########..",
    "..###..###..",
    "............",
  ],
  block: [
    "....####....",
    ".....##.....",
    ".##########.",
    ".##########.",
    ".##o####o##.",
    ".##o####o##.",
    ".##########.",
    ".###nnnn###.",
    ".##########.",
    "..##....##..",
    "..##....##..",
    "............",
  ],
  capsule: [
    "............",
    "...######...",
    "..########..",
    ".##ssssss##.",
    ".#ssessess#.",
    ".#ssessess#.",
    ".#ssssssss#.",
    ".#sssrrsss#.",
    ".##ssssss##.",
    "..########..",
    "..rrr..rrr..",
    "............",
  ],
  hex: [
    "............",
    "...######...",
    "..########..",
    ".##########.",
    ".###s##s###.",
    ".##ssssss##.",
    ".#sesssses#.",
    ".#sesssses#.",
    ".#ssssssss#.",
    "..ssssssss..",
    "..ss....ss..",
    "............",
  ],
  drop: [
    "............",
    "..###..###..",
    "..#s#..#s#..",
    "..#s#..#s#..",
    "..########..",
    ".##########.",
    ".##o####o##.",
    ".##o####o##.",
    ".##########.",
    "..########..",
    "..##....##..",
    "............",
  ],
  leaf: [
    "..##....##..",
    "...######...",
    ".....##.....",
    "...######...",
    "..########..",
    ".##########.",
    ".##o####o##.",
    ".##o####o##.",
    ".##########.",
    "..########..",
    "...######...",
    "............",
  ],
  arch: [
    "............",
    "....####....",
    "..########..",
    "..#ww#####..",
    ".##########.",
    ".##########.",
    ".##o####o##.",
    ".##o####o##.",
    "############",
    "############",
    "############",
    "............",
  ],
  gem: [
    ".....##.....",
    "....####....",
    "...######...",
    "...#o##o#...",
    ".###o##o###.",
    "############",
    "##.######.##",
    "...######...",
    "..rrrrrrrr..",
    ".rrrrrrrrrr.",
    ".rrrrrrrrrr.",
    "............",
  ],
  halvex: [
    "............",
    "..######....",
    ".########...",
    "##########..",
    "rrrrrrrrrrr.",
    "##o####o##.t",
    "##o####o##.t",
    "##########..",
    ".########...",
    "..##..##....",
    "............",
    "............",
  ],
  hero: [
    "............",
    "..##....##..",
    ".####..####.",
    ".##o#..#o##.",
    ".##o####o##.",
    "############",
    "############",
    "############",
    ".##########.",
    ".####..####.",
    "............",
    "............",
  ],
  mech: [
    "............",
    "............",
    "..########..",
    "..########..",
    "..#o####o#..",
    "..#o####o#..",
    "dd##snns##dd",
    "dd##ssss##dd",
    "dd########dd",
    "..########..",
    "..##....##..",
    "............",
  ],
  robo: [
    "............",
    ".#........#.",
    ".##......##.",
    ".###....###.",
    ".##########.",
    ".##o####o##.",
    ".##o####o##.",
    ".##########.",
    ".##########.",
    ".##########.",
    "..##....##..",
    "............",
  ],
} satisfies Record<string, string[]>;

export type Shape = keyof typeof sprites;
export const shapes = Object.keys(sprites) as Shape[];
const classic = shapes.slice(0, 8);

/** What the picker offers; the brand figure is for the primary Bot alone. */
export const pickable: Shape[] = [
  "hero",
  "robo",
  "block",
  "hex",
  "drop",
  "leaf",
  "arch",
  "pebble",
  "capsule",
  "mech",
  "gem",
];

export const brandLook: Look = { shape: "halvex", color: "ink" };

/** Row 9 of the brand figure as it walks. */
const walk = { a: ".##...##....", b: "...##..##..." } as const;
export type Legs = keyof typeof walk;

/** The cells of each layer, in painting order. */
export const layers = {
  body: "#o",
  skin: "se",
  deep: "d",
  nose: "n",
  white: "w",
  scarf: "r",
  tails: "t",
  eyes: "o",
  skinEyes: "e",
} as const;

export type Layer = keyof typeof layers;

export type Part = "main" | "top" | "legsLeft" | "legsRight";

/** First and last row of what moves by itself. */
const moving: Record<Shape, { top?: [number, number]; legs?: [number, number] }> = {
  pebble: { top: [1, 1], legs: [10, 10] },
  block: { top: [0, 1], legs: [9, 10] },
  capsule: { legs: [10, 10] },
  hex: { legs: [10, 10] },
  drop: { top: [1, 3], legs: [10, 10] },
  leaf: { top: [0, 2] },
  arch: {},
  gem: { top: [0, 1] },
  halvex: { legs: [9, 9] },
  hero: { legs: [9, 9] },
  mech: { legs: [10, 10] },
  robo: { top: [1, 3], legs: [10, 10] },
};

const isShape = (name: unknown): name is Shape => shapes.includes(name as Shape);
const isColor = (name: unknown): name is Color => colorNames.includes(name as Color);

const known = (shape: string): Shape => (isShape(shape) ? shape : "pebble");

function rowsOf(shape: string, legs?: Legs): readonly string[] {
  const rows = sprites[known(shape)];
  return legs && shape === "halvex" ? rows.with(9, walk[legs]) : rows;
}

export const sizeOf = (shape: string): number => rowsOf(shape).length;

/** The path of the cells that hold one of the characters. */
export const cellsPath = (rows: readonly string[], cells: string): string =>
  rows
    .flatMap((row, y) => {
      const runs: string[] = [];
      for (let x = 0; x < row.length; x++) {
        const start = x;
        while (x < row.length && cells.includes(row.charAt(x))) x++;
        if (x > start) runs.push(`M${start} ${y}h${x - start}v1h-${x - start}Z`);
      }
      return runs;
    })
    .join("");

export const layerPath = (shape: string, layer: Layer, legs?: Legs): string =>
  cellsPath(rowsOf(shape, legs), layers[layer]);

/** A layer's path in one part of the standing figure. */
export function partPath(shape: string, layer: Layer, part: Part): string {
  const { top, legs } = moving[known(shape)];
  const within = (rows: [number, number] | undefined, y: number) => rows && y >= rows[0] && y <= rows[1];
  const partAt = (x: number, y: number, width: number): Part => {
    if (within(top, y)) return "top";
    if (!within(legs, y)) return "main";
    return x < width / 2 ? "legsLeft" : "legsRight";
  };
  const rows = rowsOf(shape).map((row, y) =>
    Array.from(row, (cell, x) => (partAt(x, y, row.length) === part ? cell : ".")).join(""),
  );
  return cellsPath(rows, layers[layer]);
}

const everyCell = Object.values(layers).join("");

export const silhouettePath = (shape: string, legs?: Legs): string =>
  cellsPath(rowsOf(shape, legs), everyCell);

/** The path of the ring of one cell around the figure. */
export function outlinePath(shape: string, legs?: Legs): string {
  const rows = rowsOf(shape, legs);
  const filled = (x: number, y: number) => (rows[y]?.[x] ?? ".") !== ".";
  const ring = rows.map((row, y) =>
    Array.from(row, (_, x) => {
      const beside = filled(x - 1, y) || filled(x + 1, y) || filled(x, y - 1) || filled(x, y + 1);
      return beside && !filled(x, y) ? "#" : ".";
    }).join(""),
  );
  return cellsPath(ring, "#");
}

/** A darker tone of a colour; a lighter one for a negative amount. */
export function shade(color: string, amount: number): string {
  const end = amount < 0 ? 255 : 0;
  const tone = (at: number) => {
    const value = Number.parseInt(color.slice(at, at + 2), 16);
    return Math.round(value + (end - value) * Math.abs(amount))
      .toString(16)
      .padStart(2, "0");
  };
  return `#${tone(1)}${tone(3)}${tone(5)}`;
}

export const eyeColor = (color: Color): string =>
  color === "ink" || color === "slate" ? "#ffffff" : "#111111";

/** The colour of a Bot's controls. */
export const toneOf = ({ color }: Look): string => colors[color === "snow" ? "ink" : color];

const base64 = /^[A-Za-z0-9+/]+={0,2}$/;

/** A look from outside; nothing when its shape or colour is not known here. */
export function lookOf(value: unknown): Look | undefined {
  const { shape, color, photo } = record(value);
  if (!isShape(shape) || !isColor(color)) return undefined;
  return typeof photo === "string" && base64.test(photo) ? { shape, color, photo } : { shape, color };
}

const avatarPrefix = "data:image/svg+xml;base64,";
const photoPrefix = "data:image/jpeg;base64,";

/** The picture that the gateway keeps; it also names the look. */
export function lookToAvatar(look: Look): string {
  const { shape, color, photo } = lookOf(look) ?? fallbackLook("");
  return avatarPrefix + btoa(photo ? photoSvg(shape, color, photo) : figureSvg(shape, color));
}

/** What each layer of a figure is painted with. */
export const fillsOf = (color: Color): Record<Layer, string> => ({
  body: colors[color],
  skin,
  deep: shade(colors[color], 0.4),
  nose: ink,
  white: "#ffffff",
  scarf,
  tails: scarf,
  eyes: eyeColor(color),
  skinEyes: ink,
});

function figureSvg(shape: Shape, color: Color): string {
  const fills = fillsOf(color);
  const size = sizeOf(shape);
  const paths = (Object.keys(layers) as Layer[]).map(
    (layer) => `<path d="${layerPath(shape, layer)}" fill="${fills[layer]}"/>`,
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" shape-rendering="crispEdges" data-halvex-shape="${shape}" data-halvex-color="${color}" data-halvex-style="pixel">${paths.join("")}</svg>`;
}

const photoSvg = (shape: Shape, color: Color, photo: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" data-halvex-shape="${shape}" data-halvex-color="${color}" data-halvex-photo="1"><defs><clipPath id="c"><rect x="4" y="4" width="56" height="56" rx="20"/></clipPath></defs><rect x="4" y="4" width="56" height="56" rx="20" fill="${colors[color]}"/><image x="4" y="4" width="56" height="56" preserveAspectRatio="xMidYMid slice" clip-path="url(#c)" href="${photoPrefix}${photo}"/></svg>`;

/** The look that an avatar names; nothing for any other picture. */
export function avatarToLook(value: unknown): Look | undefined {
  if (typeof value !== "string" || !value.startsWith(avatarPrefix)) return undefined;
  let svg: string;
  try {
    svg = atob(value.slice(avatarPrefix.length));
  } catch {
    return undefined;
  }
  // A stock picture of earlier versions, which said nothing about the Bot.
  if (svg.includes("<circle") && svg.includes('rx="32" fill="#4EA3FF"')) return undefined;
  return lookOf({
    shape: /data-halvex-shape="([^"]*)"/.exec(svg)?.[1],
    color: /data-halvex-color="([^"]*)"/.exec(svg)?.[1],
    photo: /href="data:image\/jpeg;base64,([^"]*)"/.exec(svg)?.[1],
  });
}

export const hash = (text: string): number =>
  Array.from(text).reduce((value, letter) => (value * 31 + letter.codePointAt(0)!) % 2 ** 32, 0);

/** The look of a Bot for which the gateway keeps none. */
export function fallbackLook(botId: string, primary = false): Look {
  if (primary) return { ...brandLook };
  const seed = hash(botId);
  return { shape: classic[seed % 8]!, color: colorNames[(seed >>> 3) % 10]! };
}

/** The first line of a new Bot. */
export const greeting = (name: string): string => `嗨，我是 ${name}。想让我负责什么，直接告诉我就行。`;
