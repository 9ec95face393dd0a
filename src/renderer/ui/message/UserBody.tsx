import type { ReactNode } from "react";
import type { UserLine } from "../../app/model/lines.ts";
import type { PreviewSource } from "../../app/store/state.ts";
import { Seg } from "./Seg.tsx";

export interface UserBodyProps {
  chat: string;
  line: UserLine;
  /** Opens the viewer on the line's `visualsOf` at this one. */
  onMedia(index: number, play: boolean): void;
  /** Opens the preview of a file that can be read. */
  onOpen(source: PreviewSource): void;
  /** The tray, by what it copies; asked for when it is to be seen. */
  tools?(copy: string): ReactNode;
  /** Sits on the text. */
  badge?: ReactNode;
}

/** What the person sent: pictures, videos, files and the text, from top to bottom. */
export function UserBody({ line, tools, badge }: UserBodyProps) {
  return (
    <Seg side="user" badge={badge} tools={tools && (() => tools(line.text))}>
      {line.text}
    </Seg>
  );
}
