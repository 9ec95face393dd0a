/** The part of a browser's file that an upload needs. */
export interface FileBytes {
  readonly size: number;
  slice(from?: number, to?: number): { arrayBuffer(): Promise<ArrayBuffer> };
}

/** A file that goes with a message. */
export interface Attachment {
  id: string;
  name: string;
  type: "image" | "file";
  mimeType: string;
  /** Base64 of what is sent; empty for a file that is uploaded. */
  content: string;
  /** Bytes of what is sent. */
  size: number;
  origin: string;
  /** The file itself when it is too large to travel in the message. */
  blob?: FileBytes;
  /** Where the gateway keeps a file that it has already. */
  ref?: string;
  /** The record of the meeting that has the same id: this computer can write it anew. */
  meeting?: true;
}

/** What is remembered of a file that was sent. */
export interface SentItem {
  name: string;
  image: boolean;
  /** In bytes. */
  size: number;
  /** The data address of a JPEG picture. */
  preview?: string;
  /** The picture's own size in pixels. */
  width?: number;
  height?: number;
  /** What a small readable file says. */
  text?: string;
}

export const inlineLimit = 6 * 1024 * 1024;
export const imageLimit = 5.5 * 1024 * 1024;
export const uploadLimit = 100 * 1024 * 1024;

/** Shown beside a capture that was made without the permission. */
export const captureHint =
  "没有屏幕录制权限时只截得到桌面。在「系统设置 › 隐私与安全性 › 屏幕与系统录音」里打开 Halvex Bot，可能要重开一次 App";

const sum = (files: readonly Attachment[]): number => files.reduce((total, { size }) => total + size, 0);

/** Bytes that travel in the message itself. */
export const inlineSize = (files: readonly Attachment[]): number => sum(files.filter(({ blob }) => !blob));

/** Bytes that are uploaded. */
export const bigSize = (files: readonly Attachment[]): number => sum(files.filter(({ blob }) => blob));

/** Pictures that not every reader knows, or that are large for what they show. */
export const mustReencode = (mimeType: string, size: number): boolean =>
  size > imageLimit || /^image\/(?:heic|heif|tiff|bmp)$/i.test(mimeType);

/** The name of a picture after it became a JPEG. */
export const jpegName = (name: string): string => `${name.replace(/\.[^.]*$/, "")}.jpg`;

/** What newer engines bring along, and do in a fiftieth of the time. */
type Encoding = { toBase64?(): string };
type Decoding = { fromBase64?(text: string): Uint8Array<ArrayBuffer> };

/** Longer ones take five times as long. */
const slice = 4096;

function encoded(bytes: Uint8Array): string {
  let text = "";
  for (let from = 0; from < bytes.length; from += slice) {
    text += String.fromCharCode(...bytes.subarray(from, from + slice));
  }
  return btoa(text);
}

export const base64 = (bytes: Uint8Array): string => (bytes as Encoding).toBase64?.() ?? encoded(bytes);

/** The bytes of a base64 text; fails when it is none. */
export const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  (Uint8Array as Decoding).fromBase64?.(text) ??
  Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));

/** A size as people read it. */
export function sizeText(bytes?: number): string {
  if (bytes === undefined) return "";
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(bytes < 10_240 ? 1 : 0)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}
