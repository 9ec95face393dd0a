import { daysAhead } from "../../app/model/time.ts";

/** The day of a time, as one would say it today. */
export function day(at: number, now = Date.now()): string {
  const ago = -daysAhead(at, now);
  if (ago <= 0) return "今天";
  if (ago === 1) return "昨天";
  const date = new Date(at);
  return ago < 7 ? `${ago} 天前` : `${date.getMonth() + 1}月${date.getDate()}日`;
}

const side = 256;

/** A picture as the small square that a Bot has for a photo, in base64. */
export async function shrink(file: Blob): Promise<string> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error("这张图片打不开");
  });
  const cut = Math.min(picture.width, picture.height);
  const canvas = document.createElement("canvas");
  canvas.width = side;
  canvas.height = side;
  const pen = canvas.getContext("2d")!;
  pen.fillStyle = "#fff";
  pen.fillRect(0, 0, side, side);
  pen.imageSmoothingQuality = "high";
  const [left, top] = [(picture.width - cut) / 2, (picture.height - cut) / 2];
  pen.drawImage(picture, left, top, cut, cut, 0, 0, side, side);
  picture.close();
  const [, content = ""] = canvas.toDataURL("image/jpeg", 0.82).split(",");
  return content;
}
