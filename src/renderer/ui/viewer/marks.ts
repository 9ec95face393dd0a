// What a person marks on a picture. Places are fractions of its width and height, so that marks fit any size of it.

export interface Spot {
  readonly x: number;
  readonly y: number;
}

interface Rect extends Spot {
  readonly width: number;
  readonly height: number;
}

interface Common {
  readonly id: string;
  /** Counts the colours up, beyond the end of the palette. */
  readonly hue: number;
  /** Strokes have none. */
  readonly note: string;
}

export type Pin = Common & { readonly kind: "pin"; readonly at: Spot };
export type Region = Common & { readonly kind: "region"; readonly rect: Rect };
type Stroke = Common & { readonly kind: "stroke"; readonly points: readonly Spot[] };
export type Mark = Pin | Region | Stroke;

export const longestNote = 280;

const palette = [
  [58, 150, 221],
  [155, 89, 182],
  [39, 174, 96],
  [242, 153, 74],
  [0, 184, 169],
  [219, 68, 134],
  [235, 87, 87],
  [170, 175, 18],
] as const;

export function hueColor(hue: number, alpha = 1): string {
  const [red, green, blue] = palette.at(hue % palette.length)!;
  return alpha >= 1 ? `rgb(${red} ${green} ${blue})` : `rgb(${red} ${green} ${blue} / ${alpha})`;
}

export const clamp01 = (value: number): number => Math.min(1, Math.max(0, value));

export const rectBetween = (a: Spot, b: Spot): Rect => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
});

/** A run of strokes shares one colour; everything else takes the next. */
export function nextHue(marks: readonly Mark[], stroke: boolean): number {
  const last = marks.at(-1);
  if (!last) return 0;
  return stroke && last.kind === "stroke" ? last.hue : last.hue + 1;
}

/** The marks that carry a number, in its order. */
export const numbered = (marks: readonly Mark[]): (Pin | Region)[] =>
  marks.filter((mark) => mark.kind !== "stroke");

export function numberOf(mark: Mark, marks: readonly Mark[]): number | undefined {
  const index = numbered(marks).findIndex(({ id }) => id === mark.id);
  return index < 0 ? undefined : index + 1;
}

/** The point that a mark's number hangs from. */
export function anchorOf(mark: Mark): Spot {
  if (mark.kind === "pin") return mark.at;
  if (mark.kind === "region") return { x: mark.rect.x + mark.rect.width, y: mark.rect.y };
  return mark.points[0] ?? { x: 0, y: 0 };
}

/** A stroke as the path of an SVG, in a box of that size. */
export function strokePath(points: readonly Spot[], width: number, height: number): string {
  const [first, ...rest] = points.map(({ x, y }) => ({ x: x * width, y: y * height }));
  if (!first) return "";
  const last = rest.pop() ?? first;
  const curves = rest.map((point, index) => {
    const next = rest[index + 1] ?? last;
    return `Q ${point.x} ${point.y} ${(point.x + next.x) / 2} ${(point.y + next.y) / 2}`;
  });
  return [`M ${first.x} ${first.y}`, ...curves, `L ${last.x} ${last.y}`].join(" ");
}

/** What the Bot reads beside the marked picture. */
export function describe(marks: readonly Mark[], note: string): string {
  const places = numbered(marks);
  const lines = places.map(
    ({ kind, note: said }, index) =>
      `${index + 1}.（${kind === "region" ? "框出的区域" : "这个点"}）${said.trim() || "看这里"}`,
  );
  return [
    note.trim(),
    places.length > 0 && `图上用带编号的标签标了 ${places.length} 处：`,
    ...lines,
    places.length < marks.length && "另外用画笔在图上画了线，一起看。",
  ]
    .filter(Boolean)
    .join("\n");
}
