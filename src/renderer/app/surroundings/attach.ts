import { isEndless } from "../../../shared/drawing.ts";
import { plainFileName } from "../../../shared/file-name.ts";
import type { ScreenCapture } from "../../../shared/records.ts";
import {
  type Attachment,
  base64,
  type FileBytes,
  fromBase64,
  imageLimit,
  inlineLimit,
  jpegName,
  mustReencode,
  uploadLimit,
} from "../model/attachments.ts";
import { type Jpeg, toJpeg } from "./pictures.ts";
import { expectFile } from "./sent.ts";

const longest = 2560;
const quality = 0.86;
/** Narrower than this, no word on a screenshot can be read. */
const readable = 1000;

/** Made as short as other pictures it would be too narrow. */
const isLong = ({ width, height }: Jpeg): boolean =>
  Math.min(width, height) * Math.min(1, longest / Math.max(width, height)) < readable &&
  Math.max(width, height) > longest;

/** Makes a file ready to go with a message; fails with a message for the person. */
export async function prepare(...given: Parameters<typeof read>): Promise<Attachment> {
  const attachment = await read(...given);
  await expectFile(attachment);
  return attachment;
}

async function read(
  file: File,
  origin: string,
  encode: (file: File, longest: number, quality: number) => Promise<Jpeg | undefined> = toJpeg,
  uuid: () => string = () => crypto.randomUUID(),
): Promise<Attachment> {
  const image = file.type.startsWith("image/") && !(await neverDrawn(file));
  const name = plainFileName(file.name) || (image ? "图片.png" : "文件");
  const mimeType = file.type || "application/octet-stream";
  const known = { id: uuid(), name, type: image ? "image" : "file", mimeType, origin } as const;
  if (!image && file.size > uploadLimit) throw new Error(`「${name}」超过 100 MB 了，传不上去`);
  if (!image && file.size > inlineLimit) return { ...known, content: "", size: file.size, blob: file };
  if (!image || !mustReencode(mimeType, file.size)) {
    const content = await chunkBase64(file, 0, file.size).catch(() => {
      throw new Error(`「${name}」读不出来`);
    });
    return { ...known, content, size: file.size };
  }
  let jpeg = await encode(file, longest, quality);
  if (jpeg && isLong(jpeg)) {
    const whole = await encode(file, Number.POSITIVE_INFINITY, quality);
    if (whole && whole.bytes.length <= imageLimit) jpeg = whole;
  }
  if (!jpeg)
    throw new Error(
      mustReencode(mimeType, 0)
        ? `「${name}」在这里读不出来，转成 JPG 再发`
        : `「${name}」太大了，也没法压缩`,
    );
  return {
    ...known,
    name: jpegName(name),
    mimeType: "image/jpeg",
    content: base64(jpeg.bytes),
    size: jpeg.bytes.length,
  };
}

/** Goes as a file that is no picture: showing it would hold the page. */
const neverDrawn = async (file: File): Promise<boolean> =>
  file.type === "image/svg+xml" && file.size <= inlineLimit && isEndless(await file.text().catch(() => ""));

/** The base64 of a file's bytes from one offset up to another. */
export const chunkBase64 = async (file: FileBytes, from: number, to: number): Promise<string> =>
  base64(new Uint8Array(await file.slice(from, to).arrayBuffer()));

/** A screen capture as a file, for `prepare`. */
export const captureFile = ({ content, name, mimeType }: ScreenCapture): File =>
  new File([fromBase64(content)], name, { type: mimeType });
