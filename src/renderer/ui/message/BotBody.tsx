import type { ReactNode } from "react";
import type { Asset } from "../../app/model/lines.ts";
import type { FileAccess } from "./access.ts";
import { Markdown } from "./Markdown.tsx";
import { Seg } from "./Seg.tsx";

export interface BotBodyProps extends Partial<FileAccess> {
  text: string;
  assets?: readonly Asset[];
  /** Where the line stands, as `reactionKey` tells it: files without an id are known by it. */
  home?: string;
  /** Opens the preview of a file. */
  onOpen?(asset: Asset): void;
  /** Opens the viewer at a picture or, to play it, at a video. */
  onMedia?(asset: Asset, play: boolean): void;
  /** The tray of one part, by what it copies and whether it is the last; asked for when it is to be seen. */
  tools?(copy: string, last: boolean): ReactNode;
  /** Sits on the last part. */
  badge?: ReactNode;
}

/** What a Bot said: text, tables and files. A reply in progress is its text alone. */
export function BotBody({ text, tools, badge }: BotBodyProps) {
  return (
    <Seg side="bot" badge={badge} tools={tools && (() => tools(text, true))}>
      <Markdown text={text} />
    </Seg>
  );
}
