/*
 * Takes a file in three steps: start opens an upload and returns its id, chunk adds base64 pieces
 * in order, and finish joins them and moves the file into `files` under a new reference.
 * Unfinished uploads are held in `open`, apart from the finished ones.
 */
import { randomUUID } from "node:crypto";
import { extname } from "node:path";
import type { Methods } from "./gateway.ts";

/**
 * Counted in decoded bytes, not base64 characters. The start method tells the sender this limit.
 */
const chunkBytes = 4 * 1024 * 1024;
const mostBytes = 512 * 1024 * 1024;

interface Inbound {
  type: string;
  bytes: Buffer;
}

interface Upload {
  name: string;
  type: string;
  size: number;
  chunks: Buffer[];
}

/** Files that people sent, by the last part of their reference. */
export type InboundFiles = Map<string, Inbound>;

function keepInbound(files: InboundFiles, name: string, file: Inbound): string {
  const ending = extname(name);
  // Runs of slashes, backslashes, closing brackets and spaces become one underscore: "my file.txt"
  // is kept as "my_file---", a UUID and ".txt". The UUID keeps files of the same name apart.
  const stem = name.slice(0, name.length - ending.length).replace(/[/\\\]\s]+/g, "_");
  const kept = `${stem}---${randomUUID()}${ending}`;
  files.set(kept, file);
  return `media://inbound/${kept}`;
}

export function uploadMethods(files: InboundFiles): Methods {
  const open = new Map<string, Upload>();
  const find = (id: unknown): Upload => {
    const upload = open.get(String(id));
    if (!upload) throw new Error("upload not found");
    return upload;
  };
  return {
    "halvex.upload.start"({ name, size, mimeType }) {
      if (typeof name !== "string" || typeof size !== "number") throw new Error("invalid upload");
      if (size > mostBytes) throw new Error("file too large");
      const id = randomUUID();
      open.set(id, { name, size, type: String(mimeType ?? "application/octet-stream"), chunks: [] });
      return { id, chunkBytes };
    },
    "halvex.upload.chunk"({ id, index, data }) {
      const { chunks } = find(id);
      const bytes = Buffer.from(String(data), "base64");
      if (bytes.length > chunkBytes) throw new Error("chunk too large");
      // A chunk whose answer was lost comes again.
      if (typeof index !== "number" || index > chunks.length || index < chunks.length - 1)
        throw new Error("chunk out of order");
      // With two chunks stored, index 2 appends and index 1 overwrites the last with the repeat,
      // while 0 and 3 were refused above.
      chunks[index] = bytes;
      return {};
    },
    "halvex.upload.finish"({ id }) {
      const { name, type, size, chunks } = find(id);
      const bytes = Buffer.concat(chunks);
      // Throws before the upload is removed, so the missing chunks can still follow. After a
      // success the id is unknown.
      if (bytes.length !== size) throw new Error("upload incomplete");
      open.delete(String(id));
      return { ref: keepInbound(files, name, { type, bytes }) };
    },
  };
}
