import { records, worded } from "../../../shared/read.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import type { Media } from "./message.ts";
import type { Realm } from "./realm.ts";
import { whiteboard } from "./seeds/pictures.ts";

export interface StoredFile {
  type: string;
  bytes: Uint8Array;
}

const scheme = "media://inbound/";

const attachedLine =
  /^\[media attached: (media:\/\/inbound\/(.+?)---[\da-f-]+(\.[^\]\s]+)?)(?: \((.*)\))?\]$/i;

const describe = (url: string, fileName: string, contentType: string): Media => ({
  url,
  fileName,
  contentType,
  ...(contentType.startsWith("image/") && { kind: "image" }),
});

/** Keeps a file that a person sent; answers its reference. */
export function keepFile(realm: Realm, name: string, file: StoredFile): string {
  const [, stem = name, ending = ""] = /^(.+?)(\.[^.]+)?$/s.exec(name) ?? [];
  const kept = `${stem.replace(/[\s/\\\]]+/g, "_")}---${realm.uuid()}${ending}`;
  realm.inbound.set(kept, file);
  return scheme + kept;
}

/** Keeps the files that travel inside a message. */
export function keepAttachments(realm: Realm, attachments: unknown): Media[] {
  return records(attachments).map((file) => {
    const name = worded(file.fileName) || "文件";
    const type = worded(file.mimeType) || "application/octet-stream";
    return describe(keepFile(realm, name, { type, bytes: fromBase64(worded(file.content)) }), name, type);
  });
}

/** Takes the lines that name uploaded files out of a message. */
export function takeAttachedLines(message: string): { text: string; media: Media[] } {
  const media: Media[] = [];
  const lines = message.split("\n").filter((line) => {
    const [, url, stem = "", ending = "", type] = attachedLine.exec(line.trim()) ?? [];
    if (url) media.push(describe(url, stem + ending, type ?? "application/octet-stream"));
    return !url;
  });
  return { text: lines.join("\n"), media };
}

/** A file that came in with a message, by its name on the gateway. */
export function inboundFile(realm: Realm, name: string): StoredFile | undefined {
  const kept = realm.inbound.get(name);
  if (kept || !name.startsWith("白板_")) return kept;
  return { type: "image/png", bytes: whiteboard(name) };
}

export const inboundBytes = (realm: Realm, url: string): Uint8Array | undefined =>
  inboundFile(realm, url.slice(scheme.length))?.bytes;
