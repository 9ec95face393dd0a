import type { Host } from "../../../shared/channels.ts";
import { worded } from "../../../shared/read.ts";
import type { Attachment } from "../model/attachments.ts";
import type { Mention, UserLine } from "../model/lines.ts";
import { mediaOf } from "../model/message-reading.ts";
import { cleanUser, textOf, uploadsIn } from "../model/text.ts";
import type { Rewound } from "./concerns.ts";
import type { Quote } from "./state.ts";

/** A message as it can be sent again. */
export interface Draft {
  text: string;
  quote?: Quote;
  attachments: Attachment[];
  mentions?: Mention[];
}

/** How a transcript calls a picture without a name. */
const anyPicture = "图片";

const endingOf = (mimeType: string): string => {
  const subtype = mimeType.slice(mimeType.indexOf("/") + 1);
  return (subtype === "jpeg" ? "jpg" : subtype).replace(/[^a-z\d]/gi, "") || "bin";
};

const uploaded = (text: string, uuid: () => string): Attachment[] =>
  uploadsIn(text).map(({ ref, name, mimeType }) => ({
    id: uuid(),
    name,
    type: "file",
    mimeType,
    content: "",
    size: 0,
    origin: "file",
    ref,
  }));

const inline = (name: string, mimeType: string, data: string, uuid: () => string): Attachment => ({
  id: uuid(),
  name,
  type: mimeType.startsWith("image/") ? "image" : "file",
  mimeType,
  content: data,
  size: Math.floor((data.replace(/=+$/, "").length * 3) / 4),
  origin: "file",
});

/** A message that was cut off, with its files, those too that the gateway keeps. */
export function draftFrom(
  { editorText, editorAttachments }: Rewound,
  asked: UserLine | undefined,
  uuid: () => string,
): Draft {
  const { text, quote, files, mentions } = cleanUser(editorText);
  // What travelled in the message came without its name.
  const names = asked?.files.filter((name) => name !== anyPicture && !files.includes(name)) ?? [];
  const sent = editorAttachments.map(({ mimeType, data }, index) =>
    inline(names[index] ?? `附件 ${index + 1}.${endingOf(mimeType)}`, mimeType, data, uuid),
  );
  return {
    text,
    attachments: [...uploaded(editorText, uuid), ...sent],
    ...(quote !== undefined && { quote: { id: "", text: quote } }),
    ...(mentions && { mentions }),
  };
}

/** The files of a message that stands in its chat still; those that can't be read are left out. */
export async function filesFrom(
  message: unknown,
  host: Pick<Host, "inbound">,
  uuid: () => string,
): Promise<Attachment[]> {
  const kept = uploaded(textOf(message), uuid);
  const named = new Set(kept.map(({ ref }) => ref));
  const others = mediaOf(message).filter(({ url }) => !named.has(worded(url)));
  const read = others.map(async ({ url, fileName, contentType, kind }, index) => {
    const data = await host.inbound(worded(url)).catch(() => undefined);
    const mimeType = worded(contentType) || (kind === "image" ? "image/png" : "application/octet-stream");
    const name = worded(fileName) || `附件 ${index + 1}.${endingOf(mimeType)}`;
    return data === undefined ? [] : inline(name, mimeType, data, uuid);
  });
  return [...kept, ...(await Promise.all(read)).flat()];
}
