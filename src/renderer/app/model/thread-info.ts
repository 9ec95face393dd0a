export interface ThreadInfo {
  key: string;
  bot: string;
  title: string;
  status: "running" | "done" | "failed";
  updatedAt: number;
  preview?: string;
  /** The line under which a reply thread was opened. */
  from?: string;
  /** The room in which a task began; its Bot is the member that began it. */
  room?: string;
  /** The person has closed it: it stands below its message alone. */
  closed?: true;
  /** Something that the person said there did not get through. */
  unsent?: true;
}
