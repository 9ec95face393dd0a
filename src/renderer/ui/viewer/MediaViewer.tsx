import type { ReactNode } from "react";
import type { Asset, BotLine, UserLine } from "../../app/model/lines.ts";

export interface MediaViewerProps {
  chat: string;
  line: UserLine | BotLine;
  /** Where to begin: a file of the Bot's line, or a place among `visualsOf` the person's. */
  at: Asset | number;
  autoPlay: boolean;
  onClose(): void;
}

/** The pictures and videos of a line, over the window. */
export const MediaViewer = (_: MediaViewerProps): ReactNode => null;
