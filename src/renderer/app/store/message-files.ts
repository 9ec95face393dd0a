import type { Attachment } from "../model/attachments.ts";
import { meetingFile } from "../model/meeting-file.ts";
import type { Core } from "./core.ts";
import type { OutboxItem } from "./ops.ts";
import { change, mediaLine, upload } from "./post.ts";

/** The lines that name the message's uploaded files; none is uploaded twice. */
export async function uploads(
  store: Core,
  id: string,
  nonce: string,
  signal: AbortSignal,
): Promise<string[]> {
  const find = () => store.work.outbox.of(id).find((item) => item.nonce === nonce);
  const references: string[] = [];
  for (const file of find()?.attachments ?? []) {
    let reference = find()?.uploaded?.[file.id] ?? file.ref;
    if (!reference && !file.blob) continue;
    if (!reference) {
      reference = await upload(store, id, nonce, file, signal);
      const uploaded = { ...find()?.uploaded, [file.id]: reference };
      change(store, id, nonce, { uploaded });
    }
    references.push(mediaLine(reference, file));
  }
  return references;
}

/** The files that travel in the message itself; what its window has taken along is written anew. */
export function inlineFiles(
  { host }: Pick<Core, "host">,
  { attachments, uploaded }: OutboxItem,
): Promise<Attachment[]> {
  const inline = attachments.filter((file) => !file.ref && !uploaded?.[file.id]);
  return Promise.all(
    inline.map(async (file) => {
      if (!file.meeting || file.content) return file;
      const record = await host.meetingRecord(file.id);
      if (!record) throw new Error(`「${file.name}」已经不在这台电脑上了，请重新添加后再发`);
      return meetingFile(record);
    }),
  );
}

/** The names of those files of a message that ended with its window. */
export function lostFiles({ line, attachments }: OutboxItem): string[] {
  const lost = [...line.files];
  for (const { name } of attachments) if (lost.includes(name)) lost.splice(lost.indexOf(name), 1);
  return lost;
}
