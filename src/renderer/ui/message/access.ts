import type { SaveOutcome } from "../../../shared/records.ts";
import type { Asset, BotLine } from "../../app/model/lines.ts";
import type { Store } from "../../app/store/ops.ts";

/** How the files of a Bot's line are had. */
export interface FileAccess {
  /** The bytes as base64. */
  read(asset: Asset): Promise<string>;
  onSave(asset: Asset): Promise<SaveOutcome | "opened">;
}

/** The same record for the same line; in a room the files belong to the session of the line's speaker. */
export function accessOf(_store: Store, _chat: string, _line: BotLine): FileAccess {
  const absent = () => Promise.reject(new Error("没找到这个文件"));
  return { read: absent, onSave: absent };
}
