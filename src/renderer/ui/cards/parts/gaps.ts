const fewest = 3;
const blank = /^[\p{DI}\p{C}\p{Z}\u2800]*$/u;

/** Lines as they stand, and each longer gap among them as one list: what stands below it must not be out of sight. */
function withGaps<T>(lines: readonly T[], textOf: (line: T) => string, kindOf?: (line: T) => string) {
  const parts: (T | T[])[] = [];
  let gap: T[] = [];
  const close = () => {
    if (gap.length < fewest) parts.push(...gap);
    else parts.push(gap);
    gap = [];
  };
  for (const line of lines) {
    const isBlank = blank.test(textOf(line));
    if (!isBlank || (gap[0] && kindOf?.(gap[0]) !== kindOf?.(line))) close();
    if (isBlank) gap.push(line);
    else parts.push(line);
  }
  close();
  return parts;
}

/** A text whose longer gaps are counted instead of drawn. */
export function gapsCounted(text: string): (string | { empty: number })[] {
  const parts: (string | { empty: number })[] = [];
  let words = "";
  const close = () => {
    if (words) parts.push(words);
    words = "";
  };
  for (const part of withGaps(text.split(/(?<=\n)/), (line) => line)) {
    if (typeof part === "string") words += part;
    else {
      close();
      parts.push({ empty: part.length });
    }
  }
  close();
  return parts;
}

/** The same for the lines of a comparison. */
export const gapRowsCounted = <T extends { mark: string; line: string }>(rows: readonly T[]): T[] =>
  withGaps(
    rows,
    ({ line }) => line,
    ({ mark }) => mark,
  ).map((part) => (Array.isArray(part) ? { ...part[0]!, line: `（空 ${part.length} 行）` } : part));
