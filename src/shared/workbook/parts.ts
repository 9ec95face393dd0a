export type Attributes = Readonly<Record<string, string>>;

/** Takes in one part of a workbook, element by element. */
export interface Part {
  open(name: string, attributes: Attributes): void;
  close?(name: string): void;
  text?(text: string): void;
  /** The rest of the part tells nothing more. */
  readonly enough?: boolean;
}

/** The text of an entry: all its runs. How its characters are read aloud is no part of it. */
class Entry {
  words = "";
  #run = false;
  #aloud = false;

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

/** The texts that cells name by their number. */
export class SharedTexts implements Part {
  readonly texts: string[] = [];
  #entry = new Entry();

  open(name: string): void {
    if (name === "si") this.#entry = new Entry();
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

const lastRow = 5000;
const lastColumn = 200;

/** The rows of one sheet: each at its own place, with empty texts for cells that the file doesn't hold. */
export class SheetRows implements Part {
  enough = false;
  readonly #rows: string[][] = [];
  #row: string[] = [];
  #column = -1;
  #type = "";
  #entry = new Entry();
  #value: string | null = null;
  #inValue = false;

  /** `room` is how much text all sheets together may still bring. */
  constructor(
    readonly texts: readonly string[],
    readonly room: { left: number },
  ) {}

  open(name: string, { r: place = "", t: type = "" }: Attributes): void {
    if (this.enough) return;
    if (name === "row") this.#openRow(Number(place) || this.#rows.length + 1);
    else if (name === "c") {
      this.#column = columnOf(place) ?? this.#row.length;
      this.#type = type;
      this.#entry = new Entry();
      this.#value = null;
    } else if (name === "v") {
      this.#inValue = this.#value === null;
      this.#value ??= "";
    } else this.#entry.open(name);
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

  finish(): string[][] {
    const last = this.#rows.findLastIndex((row) => row.some((cell) => cell));
    return this.#rows.slice(0, last + 1);
  }

  #openRow(number: number): void {
    this.enough = number - 1 > lastRow;
    if (this.enough || number < 1) return;
    while (this.#rows.length < number) this.#rows.push([]);
    this.#row = this.#rows[number - 1] ?? [];
  }

  #closeCell(): void {
    if (this.enough || this.#column > lastColumn) return;
    const text = this.#cellText();
    this.room.left -= text.length;
    if (this.room.left < 0) throw new Error("too large");
    while (this.#row.length <= this.#column) this.#row.push("");
    this.#row[this.#column] = text;
  }

  #cellText(): string {
    const value = this.#value ?? "";
    if (this.#type === "s") return (value && this.texts[Number(value)]) || "";
    if (this.#type === "inlineStr") return this.#entry.words;
    if (this.#type === "b") return value === "1" ? "TRUE" : "FALSE";
    return value;
  }
}

/** A is 0, Z 25 and AA 26; nothing when the reference names no column. */
function columnOf(reference: string): number | undefined {
  const letters = /^([A-Z]+)\d+$/.exec(reference)?.[1];
  if (!letters) return undefined;
  let column = 0;
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64;
  return column - 1;
}
