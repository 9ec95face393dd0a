import type { SaveOutcome } from "../../../shared/records.ts";
import type { Asset, BotLine } from "../../app/model/lines.ts";
import { gidOf, isRoom, roomKey } from "../../app/model/rooms.ts";
import { artifactsOf } from "../../app/model/routines.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import type { PageAccess } from "../kit/page.ts";

/** A text that only names one of the line's files says nothing. */
export const textOf = ({ text, files }: BotLine): string => (files.includes(text.trim()) ? "" : text);

export const assetsOf = ({ assets, files }: BotLine): readonly Asset[] =>
  assets ?? files.map((name) => ({ name, image: false }));

/** How the files of a Bot's line are had. */
export interface FileAccess {
  /** The bytes as base64. */
  read(asset: Asset): Promise<string>;
  onSave(asset: Asset): Promise<SaveOutcome | "opened">;
}

/** Brings a Bot's file by its name. */
type FindFile = (bot: string, name: string) => Promise<{ id: string } | undefined>;

const known = new WeakMap<BotLine, FileAccess>();

/** The same record for the same line; in a room the files belong to the session of the line's speaker. */
export function accessOf(
  page: Pick<PageAccess, "host">,
  chat: string,
  line: BotLine,
  artifactNamed: FindFile,
): FileAccess {
  const { speaker } = line;
  return isRoom(chat) && speaker !== undefined
    ? accessIn(page, roomKey(speaker, gidOf(chat)), line)
    : accessIn(page, keyOf(chat), line, async (name) => (await artifactNamed(chat, name))?.id);
}

/** The files of a line in this session; `find` knows one by its name alone. */
export function accessIn(
  { host }: Pick<PageAccess, "host">,
  session: string,
  line: BotLine,
  find?: (name: string) => Promise<string | undefined>,
): FileAccess {
  const before = known.get(line);
  if (before) return before;

  async function listed(name: string): Promise<string | undefined> {
    const answer = await host.call("artifacts.list", { sessionKey: session, messageRole: "assistant" });
    return artifactsOf(answer).find((artifact) => artifact.name === name)?.id;
  }

  async function idOf({ artifactId, name }: Asset): Promise<string> {
    const id = artifactId || (await (find ?? listed)(name));
    if (!id) throw new Error("没找到这个文件");
    return id;
  }

  const access: FileAccess = {
    read: async (asset) => host.read(session, await idOf(asset)),
    onSave: async (asset) => host.save(session, await idOf(asset), asset.name),
  };
  known.set(line, access);
  return access;
}
