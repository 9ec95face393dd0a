import type { ChartCard } from "../../../app/model/results.ts";
import { hue } from "../parts/hue.ts";
import { seriesName, tick, underTitle } from "./axis.ts";
import { slicesOf } from "./pie.ts";

const edge = 24;
const pixels = 2;
const family = "-apple-system, 'PingFang SC', sans-serif";

const titleFont = "600 15px";
const smallFont = "12.5px";
const legendFont = "12px";
const footFont = "11.5px";

const kept = [
  "fill",
  "fill-opacity",
  "stroke",
  "stroke-opacity",
  "stroke-width",
  "stroke-linejoin",
  "stroke-linecap",
  "opacity",
  "font-size",
  "font-weight",
  "font-family",
  "font-variant-numeric",
];

/** The drawing as a picture of its own, which no style sheet reaches. */
async function pictureOf(drawing: SVGSVGElement, width: number, height: number): Promise<HTMLImageElement> {
  const copy = drawing.cloneNode(true) as SVGSVGElement;
  const copies = [copy, ...copy.querySelectorAll<SVGElement>("*")];
  [drawing, ...drawing.querySelectorAll<SVGElement>("*")].forEach((element, index) => {
    const shown = getComputedStyle(element);
    copies[index]!.setAttribute(
      "style",
      kept.map((name) => `${name}:${shown.getPropertyValue(name)}`).join(";"),
    );
  });
  copy.setAttribute("xmlns", "http://www.w3.org/2000/svg");
  copy.setAttribute("width", String(width * pixels));
  copy.setAttribute("height", String(height * pixels));
  const picture = new Image();
  picture.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`;
  await picture.decode();
  return picture;
}

/** What a colour is on the page as it looks now. */
function seen(colour: string): string {
  const probe = document.createElement("i");
  probe.style.color = colour;
  document.body.append(probe);
  const { color } = getComputedStyle(probe);
  probe.remove();
  return color;
}

function meanings(card: ChartCard): string[] {
  const { chart, series, unit } = card;
  if (chart === "pie")
    return slicesOf(card).map(({ label, value, share }) => `${label}  ${tick(value, unit)}  ${share}%`);
  return series.length > 1 ? series.map(({ name }, index) => seriesName(name, index)) : [];
}

/** The lines that a text takes, at the font that the paper is set to. */
function linesOf(paper: CanvasRenderingContext2D, text: string, room: number): string[] {
  const lines = [""];
  for (const word of text.match(/[\w.,'-]+\s*|./gsu) ?? []) {
    if (paper.measureText(lines.at(-1) + word).width <= room) lines[lines.length - 1] += word;
    else lines.push(word);
  }
  return lines;
}

/** Where pieces of these widths stand, one after another, in rows of that length. */
function placed(widths: readonly number[], room: number): { at: number; row: number }[] {
  let [at, row] = [0, 0];
  return widths.map((width) => {
    if (at > 0 && at + width > room) [at, row] = [0, row + 1];
    const place = { at, row };
    at += width + 14;
    return place;
  });
}

/** A PNG picture of a drawn chart with what it needs to be understood alone, in Base64. */
export async function chartPng(drawing: SVGSVGElement, card: ChartCard): Promise<string> {
  const { title, note, source } = card;
  const under = underTitle(card);
  const box = drawing.getBoundingClientRect();
  const legend = meanings(card);
  const room = Math.max(box.width, 320);
  const width = room + 2 * edge;

  const canvas = document.createElement("canvas");
  const paper = canvas.getContext("2d");
  if (!paper) throw new Error("画不出来");
  const fold = (text: string, font: string) => {
    paper.font = `${font} ${family}`;
    return linesOf(paper, text, room);
  };
  const widthOf = (text: string) => {
    paper.font = `${legendFont} ${family}`;
    return paper.measureText(text).width;
  };
  const titles = fold(title, titleFont);
  const subtitles = under ? fold(under, smallFont) : [];
  const foot = [note, source && `来源：${source}`].flatMap((text) => (text ? fold(text, footFont) : []));
  const titleHeight = 20 * (titles.length - 1);
  const headHeight = 26 + titleHeight + 18 * subtitles.length;
  const places = placed(
    legend.map((text) => 13 + widthOf(text)),
    room,
  );
  const legendHeight = legend.length > 0 ? places.at(-1)!.row * 20 + 26 : 0;
  const drawingEnds = edge + headHeight + legendHeight + box.height;
  const height = drawingEnds + (foot.length > 0 ? 4 + 18 * foot.length : 0) + edge;

  canvas.width = Math.round(width * pixels);
  canvas.height = Math.round(height * pixels);
  paper.scale(pixels, pixels);
  const ground = getComputedStyle(drawing.closest("article") ?? document.body).backgroundColor;
  paper.fillStyle = /^rgba\(.*, 0\)$|^transparent$/.test(ground) ? "#fff" : ground;
  paper.fillRect(0, 0, width, height);

  const ink = getComputedStyle(document.body).color;
  const write = (text: string, font: string, x: number, y: number, opacity = 1, room?: number) => {
    paper.font = `${font} ${family}`;
    paper.fillStyle = ink;
    paper.globalAlpha = opacity;
    paper.fillText(text, x, y, room);
    paper.globalAlpha = 1;
  };
  for (const [index, line] of titles.entries()) write(line, titleFont, edge, 39 + 20 * index);
  for (const [index, line] of subtitles.entries()) {
    write(line, smallFont, edge, 58 + titleHeight + 18 * index, 0.55);
  }
  legend.forEach((text, index) => {
    const { at, row } = places[index]!;
    const x = edge + at;
    const y = edge + headHeight + row * 20 + 12;
    paper.fillStyle = seen(hue(index));
    paper.beginPath();
    paper.arc(x + 4, y - 4, 4, 0, 2 * Math.PI);
    paper.fill();
    write(text, legendFont, x + 13, y, 1, room - 13);
  });
  const picture = await pictureOf(drawing, box.width, box.height);
  paper.drawImage(picture, edge, edge + headHeight + legendHeight, box.width, box.height);
  for (const [index, line] of foot.entries())
    write(line, footFont, edge, drawingEnds + 18 + 18 * index, 0.55);

  const [, base64] = canvas.toDataURL("image/png").split(",", 2);
  if (!base64) throw new Error("画不出来");
  return base64;
}
