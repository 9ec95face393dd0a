import type { ReactNode } from "react";

export interface ReplyThreadsProps {
  bot: string;
  line: string;
  side: "bot" | "user";
}

/** The threads that were opened under a message. */
export const ReplyThreads = (_: ReplyThreadsProps): ReactNode => null;
