/*
 * Replaces pictures that fail to load with SVG drawings made from their address. One listener on
 * the window catches the failure, picks a painter by how the address begins and puts a data URL in
 * as the new source. Shapes and colours derive from a hash or from the address itself, so the same
 * address gives the same picture again.
 */
import { cloudService, tileService } from "../../shared/defaults.ts";
import { hash } from "../app/model/looks.ts";

const drawing = (width: number, height: number, content: string): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`,
  )}`;

const rect = (x: number, y: number, width: number, height: number, fill: string): string =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" fill="${fill}"/>`;

/** Houses before hills, at another hour of the day for each address. */
function photo(address: string): string {
  const kind = hash(address);
  const hue = (kind * 47) % 360;
  const tone = (turn: number, light: number) => `hsl(${(hue + turn) % 360} 42% ${light}%)`;
  const houses = Array.from({ length: 5 }, (_, at) => {
    // Three bits of the hash for each house give 0 to 7 steps of 16, so heights run from 70 to
    // 182, with two to five rows of windows.
    const tall = 70 + ((kind >>> (at * 3)) % 8) * 16;
    const windows = Array.from({ length: Math.floor(tall / 34) }, (_, row) =>
      rect(at * 96 + 24, 330 - tall + row * 30, 34, 12, tone(40, 82)),
    );
    // The top lies at 320 - tall and the height is tall + 40, so every house ends at 360, the
    // lower edge of the picture.
    return rect(at * 96 + 8, 320 - tall, 76, tall + 40, tone(200, 30 + at * 4)) + windows.join("");
  });
  return drawing(
    480,
    360,
    `<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="${tone(0, 66)}"/><stop offset="1" stop-color="${tone(60, 86)}"/></linearGradient></defs>
    <rect width="480" height="360" fill="url(#sky)"/>
    <circle cx="${80 + (kind % 320)}" cy="90" r="34" fill="${tone(50, 94)}"/>
    <path d="M0 250 Q120 150 250 230 T480 190 V360 H0Z" fill="${tone(150, 52)}"/>${houses.join("")}`,
  );
}

/** A square of a town whose streets go on into the next one. */
function mapTile(address: string): string {
  const kind = hash(address);
  const blocks = [0, 1, 2, 3].map((at) => {
    // Blocks start at 14 and 142 and are 100 wide, which leaves the middle free for the streets
    // from 120 to 136.
    const [x, y] = [(at % 2) * 128 + 14, Math.floor(at / 2) * 128 + 14];
    const fill = ["#cfe6c4", "#e4dfd4", "#dcd7ca", "#e8e2d6", "#e4dfd4", "#b9d6ea", "#dcd7ca"][
      (kind >>> at) % 7
    ]!;
    return `<rect x="${x}" y="${y}" width="100" height="100" rx="6" fill="${fill}"/>`;
  });
  // The streets run from edge to edge at the same offset in every tile, so they meet those of the
  // neighbours.
  return drawing(
    256,
    256,
    `${rect(0, 0, 256, 256, "#f4f1ea")}${blocks.join("")}${rect(0, 120, 256, 16, "#fff")}${rect(120, 0, 16, 256, "#fff")}${rect(0, 0, 256, 5, "#f9d58c")}`,
  );
}

function logo(address: string): string {
  const symbol = new URL(address).searchParams.get("s") ?? "";
  // The first letter or digit of any script: ".DJI" gives "D", "600519" gives "6", and a symbol
  // with neither gives "?".
  const [letter = "?"] = symbol.match(/[\p{L}\d]/u) ?? [];
  const fill = `hsl(${hash(symbol) % 360} 52% 44%)`;
  return drawing(
    64,
    64,
    `${rect(0, 0, 64, 64, fill)}<text x="32" y="43" text-anchor="middle" font-family="sans-serif" font-size="30" font-weight="600" fill="#fff">${letter}</text>`,
  );
}

const painters: [beginning: string, paint: (address: string) => string][] = [
  [`${tileService}/`, mapTile],
  [`${cloudService}/logo?`, logo],
  [`${cloudService}/img?`, photo],
  ["https://images.", photo],
];

/** Draws the outside pictures of the simulated world in the page itself, where they can't be had. */
export function drawScenery(page: Window): void {
  const draw = (event: Event) => {
    const image = event.target;
    if (!(image instanceof HTMLImageElement)) return;
    const paint = painters.find(([beginning]) => image.src.startsWith(beginning))?.[1];
    if (!paint) return;
    // The window hears the event first in the capture phase. Stopping it here keeps the image's
    // own error handlers from showing their fallback instead of the drawing.
    event.stopImmediatePropagation();
    // The new source is a data URL that no painter matches, so a drawing that fails can't start
    // this over.
    image.src = paint(image.src);
  };
  // Error events of images don't bubble; only a capturing listener on the window gets them.
  page.addEventListener("error", draw, { capture: true });
}
