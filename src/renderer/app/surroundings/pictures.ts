import type { Host } from "../../../shared/channels.ts";
import { base64, fromBase64 } from "../model/attachments.ts";

export interface Jpeg {
  bytes: Uint8Array<ArrayBuffer>;
  /** The picture's own size in pixels. */
  width: number;
  height: number;
}

/** A picture as JPEG, its longer side at most `longest` pixels; nothing when it can't be decoded. */
export async function toJpeg(picture: Blob, longest: number, quality: number): Promise<Jpeg | undefined> {
  try {
    const bitmap = await createImageBitmap(picture);
    const { width, height } = bitmap;
    const scale = Math.min(1, longest / Math.max(width, height));
    const canvas = new OffscreenCanvas(
      Math.max(1, Math.round(width * scale)),
      Math.max(1, Math.round(height * scale)),
    );
    const context = canvas.getContext("2d")!;
    context.imageSmoothingQuality = "high";
    // JPEG knows no transparency: what shows through becomes white, not black.
    context.fillStyle = "#ffffff";
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    bitmap.close();
    const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality });
    return { bytes: new Uint8Array(await jpeg.arrayBuffer()), width, height };
  } catch {
    return undefined;
  }
}

/** The same for a file that the person has chosen: on a Mac the system reads the photos of an iPhone, too. */
export const jpegWith =
  (host: Pick<Host, "convert">) =>
  async (file: File, longest: number, quality: number): Promise<Jpeg | undefined> => {
    const jpeg = await toJpeg(file, longest, quality);
    if (jpeg || !/^image\/hei[cf]$/i.test(file.type)) return jpeg;
    const photo = await photoWith(host, base64(new Uint8Array(await file.arrayBuffer())));
    return photo ? toJpeg(new Blob([fromBase64(photo)]), longest, quality) : undefined;
  };

/** A photo of an iPhone as the JPEG that the system makes of it, both as base64; nothing where it makes none. */
export async function photoWith(host: Pick<Host, "convert">, photo: string): Promise<string | undefined> {
  const converted = await host.convert("photo.heic", photo).catch(() => undefined);
  return converted?.kind === "picture" ? converted.base64 : undefined;
}

export const jpegAddress = (bytes: Uint8Array): string => `data:image/jpeg;base64,${base64(bytes)}`;
