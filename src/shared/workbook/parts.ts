import { attributeOf, type Listener, longest } from "./markup.ts";

/** Takes in one part of a workbook, element by element. */
export interface Part extends Listener {
  /** The rest of the part tells nothing more. */
  readonly enough?: boolean;
}

/** The text of an entry: all its runs. How its characters are read aloud is no part of it. */
class Entry {
  words = "";
  #run = false;
  #aloud = false;

  clear(): void {
    this.words = "";
    this.#run = false;
    this.#aloud = false;
  }
  open(name: string): void {
    if (name === "rPh") this.#aloud = true;
    if (name === "t") this.#run = !this.#aloud;
  }
  close(name: string): void {
    if (name === "rPh") this.#aloud = false;
    if (name === "t") this.#run = false;
  }
  text(text: string): void {
    if (this.#run) this.words += text;
  }
}

/** The texts that cells name by their number, up to the `last` that one does. */
export class SharedTexts implements Part {
  readonly texts: string[] = [];
  readonly #entry = new Entry();

  constructor(readonly last: number) {}

  get enough(): boolean {
    return this.texts.length > this.last;
  }
  open(name: string): void {
    if (name === "si") this.#entry.clear();
    this.#entry.open(name);
  }
  close(name: string): void {
    if (name === "si") this.texts.push(this.#entry.words);
    this.#entry.close(name);
  }
  text(text: string): void {
    this.#entry.text(text);
  }
}

/** The index of the last column that is read. */
export const lastColumn = 200;

/** A cell's text, or the number of the shared one that it shows. */
export type CellValue = string | number;

/** The rows of one sheet: each at its own place, with empty texts for cells that the file doesn't hold. */
export class SheetRows implements Part {
  enough = false;
  readonly rows: CellValue[][] = [];
  #row: CellValue[] = [];
  #column = -1;
  #type: string | undefined;
  readonly #entry = new Entry();
  #value: string | null = null;
  #inValue = false;

  /** `last` is the index of the last row that is read, `room` how much text all sheets together may still bring. */
  constructor(
    readonly last: number,
    readonly room: { left: number },
  ) {}

  open(name: string, attributes: string): void {
    if (this.enough) return;
    if (name === "c") {
      this.#column = columnOf(attributeOf(attributes, "r")) ?? this.#row.length;
      this.#type = attributeOf(attributes, "t");
      this.#entry.clear();
      this.#value = null;
    } else if (name === "v") {
      this.#inValue = this.#value === null;
      this.#value ??= "";
    } else if (name === "row") this.#openRow(Number(attributeOf(attributes, "r")) || this.rows.length + 1);
    else this.#entry.open(name);
  }

  close(name: string): void {
    if (name === "v") this.#inValue = false;
    else if (name === "c") this.#closeCell();
    else this.#entry.close(name);
  }

  text(text: string): void {
    if (this.#inValue) this.#value += text;
    else this.#entry.text(text);
  }

  #openRow(number: number): void {
    this.enough = number - 1 > this.last;
    if (this.enough || number < 1) return;
    while (this.rows.length < number) this.rows.push([]);
    this.#row = this.rows[number - 1] ?? [];
  }

  #closeCell(): void {
    if (this.enough || this.#column > lastColumn) return;
    const cell = this.#cell();
    if (typeof cell === "string") take(this.room, cell);
    while (this.#row.length <= this.#column) this.#row.push("");
    this.#row[this.#column] = cell;
  }

  #cell(): CellValue {
    const value = this.#value ?? "";
    if (this.#type === "s") return value && Number(value);
    if (this.#type === "inlineStr") return this.#entry.words;
    if (this.#type === "b") return value === "1" ? "TRUE" : "FALSE";
    const number = this.#type === undefined || this.#type === "n";
    return number && /^(?=.*\.).{16}|E/.test(value) ? shownNumber(value) : value;
  }
}

/** Programs of tables write more digits of a fraction than they show. */
function shownNumber(value: string): string {
  const number = Number(value);
  return Number.isFinite(number) ? String(Number(number.toPrecision(15))) : value;
}

/** Fails when there is no room for a text, or it is none of a cell. */
export function take(room: { left: number }, text: string): void {
  room.left -= text.length;
  if (room.left < 0 || text.length > longest) throw new Error("too large");
}

/** A is 0, Z 25 and AA 26; nothing when the reference names no column. */
export function columnOf(reference = ""): number | undefined {
  let column = 0;
  let at = 0;
  for (; at < reference.length; at++) {
    const letter = reference.charCodeAt(at) - 64;
    if (letter < 1 || letter > 26) break;
    column = column * 26 + letter;
  }
  return at > 0 && at < reference.length ? column - 1 : undefined;
}
