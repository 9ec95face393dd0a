import type { ChartCard } from "../../../app/model/results.ts";

/** The side of the square that a pie is drawn in. */
export const square = 144;
const middle = 72;
const outer = 62;
const inner = 38;

interface Slice {
  label: string;
  value: number;
  /** In per cent, whole. */
  share: number;
  /** Its outline; empty where there is nothing to see. */
  path: string;
}

function ring(from: number, to: number): string {
  const at = (radius: number, angle: number) =>
    `${middle + radius * Math.sin(angle)} ${middle - radius * Math.cos(angle)}`;
  const long = to - from > Math.PI ? 1 : 0;
  return (
    `M${at(outer, from)}A${outer} ${outer} 0 ${long} 1 ${at(outer, to)}` +
    `L${at(inner, to)}A${inner} ${inner} 0 ${long} 0 ${at(inner, from)}Z`
  );
}

const disc =
  `M${middle} ${middle - outer}A${outer} ${outer} 0 1 1 ${middle} ${middle + outer}` +
  `A${outer} ${outer} 0 1 1 ${middle} ${middle - outer}Z`;

/** Clockwise from the top, in the order of the labels. */
export function slicesOf({ labels, series }: ChartCard): Slice[] {
  const values = labels.map((_, index) => Math.max(0, series[0]?.values[index] ?? 0));
  const total = values.reduce((sum, value) => sum + value, 0) || 1;
  let from = 0;
  return labels.map((label, index) => {
    const value = values[index]!;
    const to = from + (value / total) * 2 * Math.PI;
    const path = to - from >= 2 * Math.PI - 1e-6 ? disc : to > from ? ring(from, to) : "";
    from = to;
    return { label, value, share: Math.round((value / total) * 100), path };
  });
}
