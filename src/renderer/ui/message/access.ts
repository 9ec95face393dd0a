import type { Host } from "../../../shared/channels.ts";
import type { SaveOutcome } from "../../../shared/records.ts";
import { artifactNamed } from "../../app/artifacts.ts";
import type { Asset, BotLine } from "../../app/model/lines.ts";
import { gidOf, isRoom, roomKey } from "../../app/model/rooms.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { photoWith } from "../../app/surroundings/pictures.ts";
import type { PageAccess } from "../kit/page.ts";
import { ends } from "./names.ts";

/** A text that only names one of the line's files says nothing. */
export const textOf = ({ text, files }: BotLine): string => (files.includes(text.trim()) ? "" : text);

export const assetsOf = ({ assets, files }: BotLine): readonly Asset[] =>
  assets ?? files.map((name) => ({ name, image: false }));

const photo = ends("heic heif");
/** How a JPEG begins, as base64. */
const jpeg = "/9j/";

/** The bytes of a file, both as base64; of a photo that browsers don't read, those of the picture in it. */
export const shownBy = async (host: Pick<Host, "convert">, name: string, bytes: string): Promise<string> =>
  (photo(name) && !bytes.startsWith(jpeg) && (await photoWith(host, bytes))) || bytes;

/** How the files of a Bot's line are had. */
export interface FileAccess {
  /** The bytes as base64, as a page can show them. */
  read(asset: Asset): Promise<string>;
  onSave(asset: Asset): Promise<SaveOutcome | "opened">;
}

const known = new WeakMap<BotLine, FileAccess>();

/** The same record for the same line; in a room the files belong to the session of the line's speaker. */
export function accessOf(page: Pick<PageAccess, "host">, chat: string, line: BotLine): FileAccess {
  const { speaker } = line;
  const inRoom = isRoom(chat) && speaker !== undefined;
  return accessIn(page, inRoom ? roomKey(speaker, gidOf(chat)) : keyOf(chat), line);
}

/** The files of a line in this session. */
export function accessIn({ host }: Pick<PageAccess, "host">, session: string, line: BotLine): FileAccess {
  const before = known.get(line);
  if (before) return before;

  async function idOf({ artifactId, name }: Asset): Promise<string> {
    const id = artifactId || (await artifactNamed(host, session, name))?.id;
    if (!id) throw new Error("没找到这个文件");
    return id;
  }

  const access: FileAccess = {
    read: async (asset) => shownBy(host, asset.name, await host.read(session, await idOf(asset))),
    onSave: async (asset) => host.save(session, await idOf(asset), asset.name),
  };
  known.set(line, access);
  return access;
}
