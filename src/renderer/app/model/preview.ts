/** What a file preview shows; it carries rows, text or load. */
export interface PreviewSource {
  name: string;
  label?: string;
  rows?: string[][];
  text?: string;
  load?(): Promise<string>;
  save?(): Promise<unknown>;
  reveal?(): Promise<boolean>;
  /** Of another conversation: no question about it belongs into the chat. */
  aside?: true;
}
