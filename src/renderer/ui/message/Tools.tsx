export interface ToolsProps {
  side: "bot" | "user";
  /** What "复制" copies. */
  text: string;
  /** The line's id. */
  id: string;
  /** The person's own emoji on the line. */
  reaction?: string;
  /** Given where the person may react; nothing takes the emoji back. */
  onReact?(emoji?: string): void;
  onReply(): void;
  /** The width of the reaction chips beside the part. */
  shifted?: number;
}

/** The tray of buttons beside a part of a message. */
export function Tools(_: ToolsProps) {
  return null;
}
