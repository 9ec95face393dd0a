// Columns of a line: a tab leads to the next multiple of four.

/** What is left of a line, and the column at which it stands. */
export interface Rest {
  text: string;
  column: number;
}

export function indentOf({ text, column }: Rest): number {
  let width = 0;
  for (let at = 0; ; at++) {
    if (text[at] === " ") width++;
    else if (text[at] === "\t") width += 4 - ((column + width) % 4);
    else return width;
  }
}

/** Takes at most so many columns of white space off the line. */
export function dropSpace(rest: Rest, columns: number): void {
  let width = 0;
  let at = 0;
  for (; width < columns; at++) {
    if (rest.text[at] === " ") width++;
    else if (rest.text[at] === "\t") width += 4 - ((rest.column + width) % 4);
    else break;
  }
  rest.text = " ".repeat(Math.max(0, width - columns)) + rest.text.slice(at);
  rest.column += Math.min(width, columns);
}

/** Takes a mark off the line. */
export function dropMark(rest: Rest, length: number): void {
  rest.text = rest.text.slice(length);
  rest.column += length;
}
