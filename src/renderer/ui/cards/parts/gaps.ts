const fewest = 3;
const blank = /^[\p{DI}\p{C}\p{Z}\u2800]*$/u;

/** A text whose longer gaps are counted instead of drawn: what stands below them must not be out of sight. */
export function gapsCounted(text: string): (string | { empty: number })[] {
  const parts: (string | { empty: number })[] = [];
  let words = "";
  let gap: string[] = [];
  const close = () => {
    if (gap.length < fewest) words += gap.join("");
    else {
      if (words) parts.push(words);
      parts.push({ empty: gap.length });
      words = "";
    }
    gap = [];
  };
  for (const line of text.split(/(?<=\n)/)) {
    if (blank.test(line)) gap.push(line);
    else {
      close();
      words += line;
    }
  }
  close();
  if (words) parts.push(words);
  return parts;
}

/** The same for the lines of a comparison. */
export function gapRowsCounted<T extends { mark: string; line: string }>(rows: readonly T[]): T[] {
  const shown: T[] = [];
  let gap: T[] = [];
  const close = () => {
    const [first] = gap;
    if (first && gap.length >= fewest) shown.push({ ...first, line: `（空 ${gap.length} 行）` });
    else shown.push(...gap);
    gap = [];
  };
  for (const row of rows) {
    if (row.mark !== gap[0]?.mark) close();
    if (blank.test(row.line)) gap.push(row);
    else {
      close();
      shown.push(row);
    }
  }
  close();
  return shown;
}
