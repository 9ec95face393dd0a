import { base64 } from "../model/attachments.ts";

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

export const jpegAddress = (bytes: Uint8Array): string => `data:image/jpeg;base64,${base64(bytes)}`;
