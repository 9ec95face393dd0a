import type { Attachment } from "../../../src/renderer/app/model/attachments.ts";
import { chunkBase64, prepare } from "../../../src/renderer/app/surroundings/attach.ts";

const most = 18 * 1024 * 1024;

/** Makes files ready to travel in a message; fails with a message for the person. */
export async function readFiles(chosen: readonly File[], origin: "file" | "paste"): Promise<Attachment[]> {
  if (chosen.some(({ type, size }) => !type.startsWith("image/") && size > most)) tooMuch();
  return Promise.all(
    chosen.map(async (file) => {
      const ready = await prepare(file, origin);
      const { blob, ...rest } = ready;
      return blob ? { ...rest, content: await chunkBase64(blob, 0, blob.size) } : ready;
    }),
  );
}

/** What waits already and what has come, unless that is more than a message can carry. */
export function together(files: readonly Attachment[], more: readonly Attachment[]): readonly Attachment[] {
  const all = [...files, ...more];
  return all.reduce((sum, { size }) => sum + size, 0) > most ? tooMuch() : all;
}

function tooMuch(): never {
  throw new Error("附件加起来超过 18 MB 了，分几次发吧");
}
