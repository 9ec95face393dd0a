/** What a file preview shows; it carries rows, text or load. */
export interface PreviewSource {
  name: string;
  label?: string;
  rows?: string[][];
  text?: string;
  load?(): Promise<string>;
  save?(): Promise<unknown>;
  reveal?(): Promise<boolean>;
  /** It plays. */
  video?: true;
  /** The address of its bytes, kept while somebody holds it. */
  address?(): Promise<string>;
  hold?(): () => void;
  /** The pictures and videos of its message, and which of them it is. */
  among?: { all: PreviewSource[]; at: number };
  /** The thread that it is from, where the questions about it belong. */
  thread?: string;
}
