import type { Host } from "../../../shared/channels.ts";
import { type Raw, worded } from "../../../shared/read.ts";
import type { Attachment } from "../model/attachments.ts";
import { mediaOf } from "../model/message-reading.ts";
import { textOf, uploadsIn } from "../model/text.ts";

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
