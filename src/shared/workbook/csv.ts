/** The rows as CSV, those without cells too. */
export const csvOf = (rows: readonly string[][]): string =>
  rows.map((row) => row.map(quoted).join(",")).join("\n");

const quoted = (cell: string): string => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);
