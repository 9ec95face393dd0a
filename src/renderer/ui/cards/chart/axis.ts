import type { ChartCard } from "../../../app/model/results.ts";
import { joined, tidy } from "../parts/card-texts.ts";

const cjk = "\u2e80-\uffff";
const beside = new RegExp(`^(?:[¥$€£₩%°].*|[^${cjk}]{1,3}|[${cjk}])$`, "s");

/** Too long to stand next to every number: it is said once, above the chart. */
const wordy = (unit: string): boolean => unit !== "" && !beside.test(unit);

/** A number beside the drawing. */
export const tick = (value: number, unit: string, more = 0): string =>
  tidy(value, wordy(unit) ? "" : unit, more);

/** Enough for round numbers: those of an axis are said as they are, for rounded two could read alike. */
const exact = 8;

/** What stands under the title. */
export const underTitle = ({ subtitle, unit }: ChartCard): string =>
  joined(subtitle, wordy(unit) && `单位：${unit}`);

export const seriesName = (name: string, index: number): string => name || `系列 ${index + 1}`;

interface Scale {
  low: number;
  high: number;
  ticks: number[];
}

/** An axis that begins and ends on a round number, with two to four steps. */
export function niceScale(min: number, max: number): Scale {
  const end = max === min ? min + (Math.abs(min) || 1) : max;
  const raw = (end - min) / 3;
  const power = 10 ** Math.floor(Math.log10(raw));
  const step = ([1, 2, 2.5, 5].find((factor) => factor * power >= raw) ?? 10) * power;
  const first = Math.floor(min / step);
  const steps = Math.ceil(end / step) - first;
  // Numbers too large or too small to count with leave the axis bare.
  if (!(steps > 0 && steps < 10)) return { low: min, high: end, ticks: [] };
  return {
    low: first * step,
    high: (first + steps) * step,
    ticks: Array.from({ length: steps + 1 }, (_, index) => (first + index) * step),
  };
}

/** About how wide a text is at the size of the axis. */
const textWidth = (text: string): number =>
  [...text].reduce((width, sign) => width + (sign >= "\u2e80" ? 10 : 6), 0);

/** As much of a text as there is room for. */
function cut(text: string, room: number): string {
  if (textWidth(text) <= room) return text;
  const signs = [...text];
  while (signs.length > 1 && textWidth(signs.join("")) + 10 > room) signs.pop();
  return `${signs.join("")}…`;
}

/** The space that lines and bars are drawn in; it grows with the card. */
export const space = { width: 376, height: 168 };
export const plot = { top: 8, bottom: 146, right: 368 };

interface Layout {
  scale: Scale;
  /** What is written beside each tick. */
  ticks: readonly string[];
  /** Where the axis stands. */
  left: number;
  /** The room of one label. */
  step: number;
  x(label: number): number;
  y(value: number): number;
  /** What is written under the axis for a label; nothing where it would stand in another. */
  mark(label: number): string | undefined;
}

export function layoutOf({ chart, labels, series, unit }: ChartCard): Layout {
  const values = series.flatMap(({ values }) => values.filter((value) => value !== null));
  if (chart === "bar") values.push(0);
  const scale = niceScale(Math.min(...values), Math.max(...values));
  const { low, high, ticks } = scale;
  const texts = ticks.map((value) => tick(value, unit, exact));
  const left = 12 + Math.max(0, ...texts.map(textWidth));
  const last = labels.length - 1;
  const bars = chart === "bar";
  const step = (plot.right - left) / (bars ? labels.length : Math.max(1, last));
  const every = Math.max(1, Math.ceil(labels.length / 6));
  const x = (label: number) => left + label * step + (bars ? step / 2 : 0);
  const apart = 6;
  const room = Math.min(every * step, (plot.right - left) / 2) - apart;
  const names = labels.map((label) => cut(label, room));
  // Those at the ends of a line stand beside their point, all others under it.
  const reach = (label: number) => textWidth(names[label]!) * (bars ? 0.5 : 1);
  const from = x(0) + reach(0) + apart;
  const to = x(last) - reach(last) - apart;
  const fits = (label: number) => {
    const half = textWidth(names[label]!) / 2;
    return label === 0 || (x(label) - half >= from - 1 && x(label) + half <= to + 1);
  };
  return {
    scale,
    ticks: texts,
    left,
    step,
    x,
    y: (value) => plot.bottom - ((value - low) / (high - low)) * (plot.bottom - plot.top),
    mark: (label) =>
      label === last || (label % every === 0 && last - label >= 0.6 * every && fits(label))
        ? names[label]
        : undefined,
  };
}

interface Bar {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The bar of one value, among those of the other series. */
export function barOf(
  { x, y, step }: Layout,
  of: { series: number; count: number; label: number },
  value: number,
): Bar {
  const group = Math.min(0.7 * step, 36 * of.count);
  const width = Math.max(2, group / of.count - 2);
  const top = Math.min(y(value), y(0));
  return {
    x: x(of.label) - group / 2 + of.series * (width + 2),
    y: top,
    width,
    height: Math.max(1, Math.max(y(value), y(0)) - top),
  };
}

/** The corners of each line of a series; it breaks where there is no value. */
export function linesOf({ x, y }: Layout, values: readonly (number | null)[]): string[] {
  const runs: string[][] = [[]];
  values.forEach((value, label) => {
    if (value === null) runs.push([]);
    else runs.at(-1)!.push(`${x(label)},${y(value)}`);
  });
  return runs.filter((run) => run.length > 1).map((run) => run.join(" "));
}

/** The numbers of a chart as a table, with its head. */
export function tableOf({ labels, series, unit }: ChartCard): string[][] {
  const alone = unit ? `数值（${unit}）` : "数值";
  return [
    ["", ...series.map(({ name }, index) => name || (series.length > 1 ? seriesName(name, index) : alone))],
    ...labels.map((label, index) => [
      label,
      ...series.map(({ values }) => (values[index] === null ? "" : String(values[index]))),
    ]),
  ];
}
