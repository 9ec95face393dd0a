import type { ReactNode } from "react";

export interface ThreadListProps {
  bot: string;
  onClose(): void;
}

/** The reply threads and background tasks of a Bot, from the chat's header. */
export const ThreadList = (_: ThreadListProps): ReactNode => null;
