import { number, record, shape, string, written } from "../../shared/read.ts";
import type { WatchEvent } from "../../shared/records.ts";

interface Size {
  width: number;
  height: number;
}

/** The pixel size that a JPEG names before its picture begins. */
export function jpegSize(bytes: Buffer): Size | null {
  for (let at = 2; at + 9 < bytes.length; ) {
    if (bytes[at] !== 0xff) return null;
    const marker = bytes[at + 1]!;
    const frame = marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
    if (frame) return { height: bytes.readUInt16BE(at + 5), width: bytes.readUInt16BE(at + 7) };
    at += 2 + bytes.readUInt16BE(at + 2);
  }
  return null;
}

/** More than four times what is asked for: a picture of a few bytes may name a size that fills the memory. */
const mostPixels = 16_000_000;

const readSight = shape({ url: written, cssWidth: number, cssHeight: number });
const readPage = shape({ url: written, title: written, targetId: written });

/** A binary message of the screencast: the length of what is said of the page, that, and one JPEG. */
export function readFrame(message: Buffer): Extract<WatchEvent, { type: "frame" }> | null {
  if (message.length < 5) return null;
  const picture = 4 + message.readUInt32BE(0);
  if (picture === 4 || message.length <= picture) return null;
  const jpeg = message.subarray(picture);
  const size = jpegSize(jpeg);
  if (size && size.width * size.height > mostPixels) return null;
  return {
    type: "frame",
    jpeg: jpeg.toString("base64"),
    ...(size && { pixelWidth: size.width, pixelHeight: size.height }),
    ...readSight(parsed(message.toString("utf8", 4, picture))),
  };
}

/** A text message of the screencast as what the windows hear of it. */
export function readNote(message: string): WatchEvent[] {
  const note = parsed(message);
  if (note.type === "error")
    return [
      {
        type: "phase",
        phase: "ended",
        reason: string(note.message) || string(note.error) || "云浏览器报错了",
      },
    ];
  if (note.type !== "ready" && note.type !== "meta") return [];
  return [
    { type: "meta", ...readPage(note) },
    { type: "phase", phase: "live" },
  ];
}

function parsed(text: string): Readonly<Record<string, unknown>> {
  try {
    return record(JSON.parse(text));
  } catch {
    return record(undefined);
  }
}
