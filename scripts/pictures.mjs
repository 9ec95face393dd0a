// Draws the application's icon and the pictures of its hop in the dock from the brand figure, into resources.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { chromium } from "playwright-core";
import { ensureBrowser } from "./browser.mjs";
import { bundle } from "./build.mjs";
import { root, say } from "./run.mjs";

await bundle({ input: "src/renderer/app/model/looks.ts", file: "pictures/looks.js" });
const looks = await import(pathToFileURL(join(root, ".build/pictures/looks.js")).href);
const { shape } = looks.brandLook;
const fills = {
  body: looks.colors.ink,
  scarf: looks.scarf,
  tails: looks.scarf,
  eyes: looks.eyeColor("ink"),
};

/** How high the figure stands, in cells, how far it bends its knees, and its step. */
const frames = {
  rest: { up: 0, bend: 0 },
  "tap-1": { up: 0, bend: 0.1 },
  "tap-2": { up: 1, bend: 0, legs: "a" },
  "tap-3": { up: 1.75, bend: -0.04, legs: "b" },
  "tap-4": { up: 1, bend: 0, legs: "a" },
  "tap-5": { up: 0, bend: 0.12 },
  "tap-6": { up: 0.5, bend: 0, legs: "b" },
};

const cell = 46;
const ground = 730;
/** The figure's left edge: its body and its scarf's tail weigh each other out. */
const left = 256;

function draw({ up, bend, legs }) {
  const paths = Object.entries(fills).map(
    ([layer, fill]) => `<path d="${looks.layerPath(shape, layer, legs)}" fill="${fill}"/>`,
  );
  const shadow = 150 - 26 * up;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024" width="100%" height="100%">
    <defs>
      <linearGradient id="tile" x2="0" y2="1"><stop stop-color="#fff"/><stop offset="1" stop-color="#e9e9ec"/></linearGradient>
      <filter id="soft" x="-20%" y="-20%" width="140%" height="140%"><feDropShadow dy="10" stdDeviation="10" flood-opacity=".28"/></filter>
    </defs>
    <rect x="100" y="100" width="824" height="824" rx="186" fill="url(#tile)" filter="url(#soft)"/>
    <ellipse cx="${left + 5 * cell}" cy="${ground + 14}" rx="${shadow}" ry="13" fill="#000" opacity="${0.16 - 0.04 * up}"/>
    <g shape-rendering="crispEdges" transform="translate(${left} ${ground - up * cell})
      scale(${cell * (1 + bend / 2)} ${cell * (1 - bend)}) translate(${-3 * bend} -10)">${paths.join("")}</g>
  </svg>`;
}

const browser = await chromium.launch({ executablePath: await ensureBrowser() });
const page = await browser.newPage();
mkdirSync(join(root, "resources/dock"), { recursive: true });

async function save(name, frame, size) {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(`<style>body { margin: 0; height: 100vh }</style>${draw(frame)}`);
  await page.screenshot({ path: join(root, "resources", `${name}.png`), omitBackground: true });
}

await save("icon", frames.rest, 1024);
for (const [name, frame] of Object.entries(frames)) await save(`dock/${name}`, frame, 512);
await browser.close();
say("Drew resources/icon.png and resources/dock.");
