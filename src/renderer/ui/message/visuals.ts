import type { UserLine } from "../../app/model/lines.ts";
import type { Store } from "../../app/store/ops.ts";

/** A picture or video as the viewer takes it. */
export interface MediaItem {
  key: string;
  name: string;
  kind: "image" | "video";
  /** What is shown until `load` has answered. */
  src?: string;
  /** The address of the whole file. */
  load?(): Promise<string>;
  /** The whole file, named after what it is. */
  file?(): Promise<{ name: string; mimeType: string; base64: string }>;
  save?(): Promise<unknown>;
}

/** The pictures and videos of a person's line in the order of its body. */
export function visualsOf(_store: Store, _chat: string, _line: UserLine): MediaItem[] {
  return [];
}
