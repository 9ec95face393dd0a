import type { ChartCard } from "../../../app/model/results.ts";
import { hue } from "../parts/hue.ts";
import { seriesName, tick } from "./axis.ts";

const edge = 24;
const pixels = 2;
const family = "-apple-system, 'PingFang SC', sans-serif";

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

function meanings({ chart, labels, series, unit }: ChartCard): string[] {
  if (chart === "pie") {
    return labels.map((label, index) => `${label}  ${tick(series[0]?.values[index] ?? 0, unit)}`);
  }
  return series.length > 1 ? series.map(({ name }, index) => seriesName(name, index)) : [];
}

/** A PNG picture of a drawn chart with what it needs to be understood alone, in Base64. */
export async function chartPng(drawing: SVGSVGElement, card: ChartCard): Promise<string> {
  const { title, subtitle, source } = card;
  const box = drawing.getBoundingClientRect();
  const legend = meanings(card);
  const headHeight = subtitle ? 44 : 26;
  const legendHeight = legend.length > 0 ? Math.ceil(legend.length / 4) * 20 + 6 : 0;
  const width = Math.max(box.width, 320) + 2 * edge;
  const height = edge + headHeight + legendHeight + box.height + (source ? 22 : 0) + edge;

  const canvas = document.createElement("canvas");
  canvas.width = Math.round(width * pixels);
  canvas.height = Math.round(height * pixels);
  const paper = canvas.getContext("2d");
  if (!paper) throw new Error("画不出来");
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
  write(title, "600 15px", edge, 39);
  if (subtitle) write(subtitle, "12.5px", edge, 58, 0.55);
  legend.forEach((text, index) => {
    const x = edge + (index % 4) * ((width - 2 * edge) / 4);
    const y = edge + headHeight + Math.floor(index / 4) * 20 + 12;
    paper.fillStyle = seen(hue(index));
    paper.beginPath();
    paper.arc(x + 4, y - 4, 4, 0, 2 * Math.PI);
    paper.fill();
    write(text, "12px", x + 13, y, 1, (width - 2 * edge) / 4 - 19);
  });
  const picture = await pictureOf(drawing, box.width, box.height);
  paper.drawImage(picture, edge, edge + headHeight + legendHeight, box.width, box.height);
  if (source) write(`来源：${source}`, "11.5px", edge, height - 22, 0.55);

  const [, base64] = canvas.toDataURL("image/png").split(",", 2);
  if (!base64) throw new Error("画不出来");
  return base64;
}
