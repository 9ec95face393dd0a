/** Lines of a text that are drawn together. */
export interface Part {
  lines: readonly string[];
  /** How many lines stand before it. */
  before: number;
  /** Its one line is too long to be laid out whole. */
  endless: boolean;
}

export const lineHeight = 20;
const mostLines = 200;
/** A text of millions of lines has more of them in each. */
const mostParts = 5000;
const mostLetters = 20_000;
const piece = 5000;

/** The lines of a text, a few at a time; one without end, as programs write them, stands alone. */
export function partsOf(text: string): Part[] {
  const parts: Part[] = [];
  let lines: string[] = [];
  let letters = 0;
  let before = 0;
  const close = (endless: boolean) => {
    if (lines.length > 0) parts.push({ lines, before, endless });
    before += lines.length;
    lines = [];
    letters = 0;
  };
  const ending = text.includes("\n") ? /\r?\n/ : "\r"; // as old Macs wrote it
  const all = text.replace(/\r?\n$|\r$/, "").split(ending);
  const most = Math.max(mostLines, Math.ceil(all.length / mostParts));
  for (const line of all) {
    const endless = line.length > mostLetters;
    if (endless || lines.length === most || letters > mostLetters) close(false);
    lines.push(line);
    letters += line.length;
    if (endless) close(true);
  }
  close(false);
  return parts;
}

/** A line in pieces that are laid out as they come into view; none ends within a letter. */
export const piecesOf = (line: string): string[] => line.match(new RegExp(`.{1,${piece}}`, "gsu")) ?? [];
