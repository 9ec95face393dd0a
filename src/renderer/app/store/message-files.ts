import type { Attachment } from "../model/attachments.ts";
import { meetingFile } from "../model/meeting-file.ts";
import type { Typing } from "./concerns.ts";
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

/** Of a message that outlived its window some files are gone; false when nothing else is left of it. */
export function withoutLost(
  store: Core & Typing,
  id: string,
  { nonce, line, attachments }: OutboxItem,
): boolean {
  const lost = [...line.files];
  for (const { name } of attachments) lost.splice(lost.indexOf(name), 1);
  if (lost.length === 0) return true;
  const names = lost.map((name) => `「${name}」`).join("");
  if (!line.text && attachments.length === 0) {
    store.fault(id, `${names}没能留下来，请重新添加后再发`);
    return false;
  }
  store.fault(id, `${names}没能留下来，这次没有一起发出去`);
  change(store, id, nonce, { line: { ...line, files: attachments.map(({ name }) => name) } });
  return true;
}
