import { type Attachment, fromBase64 } from "../../app/model/attachments.ts";
import type { Message } from "../../app/model/written.ts";
import { prepare } from "../../app/surroundings/attach.ts";
import type { PageAccess } from "../kit/page.ts";
import { accessOf, assetsOf } from "../message/access.ts";
import { type FileBytes, fileOf } from "../message/bytes.ts";
import type { MessageFile } from "../message/menu-items.ts";
import { mimeOf } from "../message/names.ts";
import { visualsOf } from "../message/visuals.ts";
import type { View } from "./view.ts";

/** All files of a Bot's message, and the pictures and videos of the person's own. */
export function filesOf({ chat, store }: View, page: PageAccess, line: Message): MessageFile[] {
  if (line.role === "bot") {
    const { read, onSave } = accessOf(store, chat, line);
    return assetsOf(line).map((asset) => ({
      image: asset.image,
      read: async () => fileOf(asset.name, await read(asset), mimeOf(asset.name)),
      save: () => onSave(asset),
    }));
  }
  const onWay = () => store.filesOnWay(chat, line.id);
  return visualsOf(page, chat, line, onWay).flatMap(({ kind, file, save }) =>
    file && save ? { image: kind === "image", read: file, save } : [],
  );
}

const attachmentOf = ({ name, mimeType, base64 }: FileBytes): Promise<Attachment> =>
  prepare(new File([fromBase64(base64)], name, { type: mimeType }), "file");

/** So many are read at a time: forty messages may bring a hundred pictures. */
const atOnce = 6;

/** The pictures of these messages, ready to go with another one, and how many couldn't be read. */
export async function picturesOf(
  view: View,
  page: PageAccess,
  lines: readonly Message[],
): Promise<{ found: Attachment[]; missing: number }> {
  const pictures = lines.flatMap((line) => filesOf(view, page, line)).filter(({ image }) => image);
  const read: (Attachment | undefined)[] = [];
  let next = 0;
  const work = async () => {
    while (next < pictures.length) {
      const at = next++;
      read[at] = await pictures[at]!.read()
        .then(attachmentOf)
        .catch(() => undefined);
    }
  };
  await Promise.all(Array.from({ length: atOnce }, work));
  const found = read.filter((file) => file !== undefined);
  return { found, missing: pictures.length - found.length };
}
