import type { Host } from "../../../shared/channels.ts";
import { type Raw, worded } from "../../../shared/read.ts";
import type { Attachment } from "../model/attachments.ts";
import { meetingFile } from "../model/meeting-file.ts";
import { mediaOf } from "../model/message-reading.ts";
import { textOf, uploadsIn } from "../model/text.ts";
import type { Core } from "./core.ts";
import type { OutboxItem } from "./ops.ts";
import { change, mediaLine, upload } from "./post.ts";

/** The line that names an uploaded file of the message, which is uploaded once; nothing for one that travels in it. */
export async function uploadOnce(
  store: Core,
  id: string,
  nonce: string,
  file: Attachment,
  signal?: AbortSignal,
): Promise<string | undefined> {
  const uploaded = () => store.work.outbox.find(id, nonce)?.uploaded;
  const known = uploaded()?.[file.id] ?? file.ref;
  if (known || !file.blob) return known && mediaLine(known, file);
  const reference = await upload(store, id, nonce, file, signal);
  change(store, id, nonce, { uploaded: { ...uploaded(), [file.id]: reference } });
  return mediaLine(reference, file);
}

/** The files that travel in the message itself; what its window has taken along is written anew. */
export function inlineFiles(
  { host }: Pick<Core, "host">,
  { attachments, uploaded }: Pick<OutboxItem, "attachments" | "uploaded">,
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

const endingOf = (mimeType: string): string => {
  const subtype = mimeType.slice(mimeType.indexOf("/") + 1);
  return (subtype === "jpeg" ? "jpg" : subtype).replace(/[^a-z\d]/gi, "") || "bin";
};

type Named = Pick<Attachment, "name" | "mimeType" | "ref">;

const referred = (file: Named, uuid: () => string): Attachment => ({
  ...file,
  id: uuid(),
  type: "file",
  content: "",
  size: 0,
  origin: "file",
});

const inline = (name: string, mimeType: string, data: string, uuid: () => string): Attachment => ({
  id: uuid(),
  name,
  type: mimeType.startsWith("image/") ? "image" : "file",
  mimeType,
  content: data,
  size: Math.floor((data.replace(/=+$/, "").length * 3) / 4),
  origin: "file",
});

const isPicture = ({ kind, contentType }: Raw): boolean =>
  kind === "image" || worded(contentType).startsWith("image/");

/**
 * The files of a message that stands in its chat still. Pictures are read, for a Bot sees only those that travel in the
 * message, and left out where they can't be; the others are where the gateway keeps them.
 */
export async function filesFrom(
  message: unknown,
  host: Pick<Host, "inbound">,
  uuid: () => string,
): Promise<Attachment[]> {
  const kept = uploadsIn(textOf(message)).map((file) => referred(file, uuid));
  const named = new Set(kept.map(({ ref }) => ref));
  const others = mediaOf(message).filter(({ url }) => !named.has(worded(url)));
  const read = others.map(async (file, index) => {
    const picture = isPicture(file);
    const mimeType = worded(file.contentType) || (picture ? "image/png" : "application/octet-stream");
    const name = worded(file.fileName) || `附件 ${index + 1}.${endingOf(mimeType)}`;
    const ref = worded(file.url);
    if (!picture && ref.startsWith("media://inbound/")) return referred({ name, mimeType, ref }, uuid);
    const data = await host.inbound(ref).catch(() => undefined);
    return data === undefined ? [] : inline(name, mimeType, data, uuid);
  });
  return [...kept, ...(await Promise.all(read)).flat()];
}
