export interface QuotePillProps {
  text: string;
  /** Leads to the message that was quoted. */
  onOpen?(): void;
}

/** What a message answers, in one line. */
export function QuotePill({ text }: QuotePillProps) {
  return <span>{text}</span>;
}
