import { imageLimit } from "../../app/model/attachments.ts";
import { anchorOf, hueColor, type Mark, numbered, strokePath } from "./marks.ts";

/**
 * The picture with its marks at its full size: as PNG, or as JPEG where that would be too large to go out as it is. Made
 * smaller, a long screenshot could no longer be read.
 */
export async function render(src: string, marks: readonly Mark[]): Promise<Blob> {
  const picture = new Image();
  picture.src = src;
  await picture.decode();
  const { naturalWidth: width, naturalHeight: height } = picture;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("画不出来");
  context.drawImage(picture, 0, 0);
  context.lineCap = "round";
  context.lineJoin = "round";
  for (const mark of marks) drawMark(context, mark, width, height);
  for (const [index, mark] of numbered(marks).entries()) {
    const { x, y } = anchorOf(mark);
    drawBadge(context, { x: x * width, y: y * height }, index + 1, hueColor(mark.hue));
  }
  try {
    const exact = await canvas.convertToBlob({ type: "image/png" });
    if (exact.size <= imageLimit) return exact;
    context.globalCompositeOperation = "destination-over"; // else what shows through would be black
    context.fillStyle = "white";
    context.fillRect(0, 0, width, height);
    return await canvas.convertToBlob({ type: "image/jpeg", quality: 0.86 });
  } catch {
    throw new Error("画不出来");
  }
}

type Context = OffscreenCanvasRenderingContext2D;

function drawMark(context: Context, mark: Mark, width: number, height: number): void {
  const ink = Math.max(1, Math.min(width, height) / 600);
  if (mark.kind === "stroke") {
    context.lineWidth = 4 * ink;
    context.strokeStyle = hueColor(mark.hue, 0.92);
    context.stroke(new Path2D(strokePath(mark.points, width, height)));
  }
  if (mark.kind !== "region") return;
  const { rect } = mark;
  const box = [rect.x * width, rect.y * height, rect.width * width, rect.height * height] as const;
  context.fillStyle = hueColor(mark.hue, 0.12);
  context.fillRect(...box);
  context.lineWidth = 5 * ink;
  context.strokeStyle = "rgb(255 255 255 / 0.85)";
  context.strokeRect(...box);
  context.lineWidth = 2.5 * ink;
  context.strokeStyle = hueColor(mark.hue);
  context.strokeRect(...box);
}

/** A number whose lower left corner points at the place, and which stays within the picture. */
function drawBadge(context: Context, at: { x: number; y: number }, number: number, color: string): void {
  const { width, height } = context.canvas;
  const side = Math.max(28, 0.07 * Math.min(width, height));
  const left = Math.min(at.x, width - side);
  const top = Math.max(at.y, side) - side;
  const shape = new Path2D();
  shape.roundRect(left, top, side, side, [side / 2, side / 2, side / 2, 0.09 * side]);
  context.lineWidth = 0.1 * side;
  context.strokeStyle = "white";
  context.stroke(shape);
  context.fillStyle = color;
  context.fill(shape);
  context.fillStyle = "white";
  context.font = `600 ${Math.round(side * 0.55)}px -apple-system, sans-serif`;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.fillText(String(number), left + side / 2, top + side / 2 + 0.03 * side);
}
