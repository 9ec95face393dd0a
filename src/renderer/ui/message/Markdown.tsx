export interface MarkdownProps {
  text: string;
  className?: string;
}

/** A Markdown text as Bots write it. A text that goes on where the last one ended costs what was added. */
export function Markdown({ text, className = "markdown" }: MarkdownProps) {
  return <div className={className}>{text}</div>;
}
