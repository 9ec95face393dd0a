import { dayText } from "../../../shared/times.ts";
import type { ChatLine } from "../../app/model/lines.ts";
import type { Artifact } from "../../app/model/routines.ts";
import { daysAhead } from "../../app/model/time.ts";

/** The day of a time, as one would say it today. */
export function day(at: number, now = Date.now()): string {
  const ago = -daysAhead(at, now);
  if (ago <= 0) return "今天";
  if (ago === 1) return "昨天";
  return ago < 7 ? `${ago} 天前` : dayText(at);
}

/** A Bot's files under the day on which it sent them, as far as the lines of its chat tell that. */
export function byDay(files: readonly Artifact[], lines: readonly ChatLine[], now = Date.now()) {
  const sent = new Map<string, number>();
  for (const line of lines)
    if (line.role === "bot" && line.at !== undefined)
      for (const { artifactId, name } of line.assets ?? []) sent.set(artifactId ?? name, line.at);
  const sections: { title: string; files: Artifact[] }[] = [];
  for (const file of files) {
    const last = sections.at(-1);
    const at = sent.get(file.id) ?? sent.get(file.name);
    const untold = last && last.title !== "文件" ? "更早" : "文件";
    const title = at === undefined ? untold : day(at, now);
    if (last?.title === title) last.files.push(file);
    else sections.push({ title, files: [file] });
  }
  return sections;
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
