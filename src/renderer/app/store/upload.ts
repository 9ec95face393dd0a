import type { Host } from "../../../shared/channels.ts";
import { number, record, string } from "../../../shared/read.ts";
import { type Attachment, base64 } from "../model/attachments.ts";

const largestChunk = 8 * 1024 * 1024;

/**
 * Brings a file to the gateway piece by piece, and tells how many bytes are there; answers the reference under which it
 * is kept.
 */
export async function uploadFile(
  host: Host,
  { name, mimeType, blob }: Attachment,
  tell: (bytes: number) => void,
  signal?: AbortSignal,
): Promise<string> {
  if (!blob) throw new Error(`「${name}」没有内容，请重新添加`);
  const { size } = blob;
  const started = record(await host.call("halvex.upload.start", { name, size, mimeType }));
  const id = string(started.id);
  const wanted = Math.floor(number(started.chunkBytes) ?? 0);
  const chunk = wanted > 0 ? Math.min(wanted, largestChunk) : largestChunk;
  for (let index = 0; index * chunk < size; index++) {
    signal?.throwIfAborted();
    tell(index * chunk);
    const piece = blob.slice(index * chunk, Math.min((index + 1) * chunk, size));
    const bytes = await piece.arrayBuffer().catch(() => {
      throw new Error(`「${name}」读不出来了，请重新添加`);
    });
    await host.call("halvex.upload.chunk", { id, index, data: base64(new Uint8Array(bytes)) });
  }
  tell(size);
  const { ref } = record(await host.call("halvex.upload.finish", { id }));
  if (typeof ref !== "string") throw new Error(`「${name}」没传上去`);
  return ref;
}
