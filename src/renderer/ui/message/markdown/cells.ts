/** How a column of a table is aligned. */
export type Align = "left" | "center" | "right" | undefined;

/** The cells of one line of a table; a bar inside a cell has a backslash before it. */
export const cellsOf = (line: string): string[] =>
  line
    .trim()
    .replace(/^\|/, "")
    .replace(/(?<!\\)\|$/, "")
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll("\\|", "|"));

/** How the line under a table's head aligns the columns. */
export const alignsOf = (line: string): Align[] =>
  cellsOf(line).map((cell) => {
    const right = cell.endsWith(":");
    if (cell.startsWith(":")) return right ? "center" : "left";
    return right ? "right" : undefined;
  });
