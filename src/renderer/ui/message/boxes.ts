import { two } from "../../../shared/times.ts";
import type { PictureSize } from "../../app/model/lines.ts";

const within = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));

/** The size at which a single picture is shown. */
export function pictureBox(size?: PictureSize): PictureSize | undefined {
  if (!size) return undefined;
  const scale = Math.min(1, 288 / size.width, 320 / size.height);
  const width = Math.round(size.width * scale);
  if (width >= 80) return { width, height: Math.round(size.height * scale) };
  return { width: 80, height: Math.min(320, Math.round((size.height * 80) / size.width)) };
}

/** The width of a picture among others, 180 high. */
export const tileWidth = (size?: PictureSize): number =>
  size ? Math.round(within((180 * size.width) / size.height, 120, 270)) : 180;

/** The width of a picture in a strip, 192 high. */
export const stripWidth = (size?: PictureSize): number =>
  size ? Math.round(within((192 * size.width) / size.height, 96, 240)) : 144;

/** A video is shown 288 wide, an upright one 320 high. */
export function videoBox(size?: PictureSize): PictureSize {
  const ratio = size ? within(size.width / size.height, 0.5, 2.2) : 16 / 9;
  return ratio < 1 ? { width: 320 * ratio, height: 320 } : { width: 288, height: 288 / ratio };
}

/** How long a video is, as in 1:15; empty while nobody knows. */
export function clock(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds <= 0) return "";
  const whole = Math.round(seconds);
  return `${Math.floor(whole / 60)}:${two(whole % 60)}`;
}
