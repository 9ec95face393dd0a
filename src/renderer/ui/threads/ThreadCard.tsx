import type { ReactNode } from "react";
import type { ThreadLine } from "../../app/model/lines.ts";

export interface ThreadCardProps {
  line: ThreadLine;
  bot: string;
}

/** A background task where the chat began it. */
export const ThreadCard = ({ line }: ThreadCardProps): ReactNode => <p>{line.title}</p>;
