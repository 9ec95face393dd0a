export interface OutputPage {
  output: string;
  /** The byte after the page, counted from the first that the command wrote. */
  nextOffset: number;
  more?: true;
  /** How many bytes came before the page, where it doesn't begin as asked. */
  skipped?: number;
}

const pageBytes = 16_000;

/** The end of what a command wrote, as much of it as may be kept. */
export class Output {
  #chunks: Buffer[] = [];
  #from = 0;
  #to = 0;
  #most: number;

  constructor(most: number) {
    this.#most = most;
  }

  append(chunk: Buffer): void {
    this.#chunks.push(chunk);
    this.#to += chunk.length;
    this.keep(this.#most);
  }

  /** Forgets all but the last bytes, from now on. */
  keep(most: number): void {
    this.#most = most;
    while (this.#to - this.#from > most) {
      const first = this.#chunks.shift()!;
      const over = this.#to - this.#from - most;
      if (first.length > over) this.#chunks.unshift(Buffer.from(first.subarray(over)));
      this.#from += Math.min(first.length, over);
    }
  }

  /** The page that begins at this byte; without one, the last. */
  page(offset?: number): OutputPage {
    const first = Math.max(0, Math.trunc(offset ?? this.#to - pageBytes));
    const start = Math.min(this.#to, Math.max(this.#from, first));
    if (this.#chunks.length > 1) this.#chunks = [Buffer.concat(this.#chunks)];
    const [kept = Buffer.alloc(0)] = this.#chunks;
    const bytes = kept.subarray(start - this.#from, start - this.#from + pageBytes);
    const nextOffset = start + bytes.length;
    return {
      output: bytes.toString(),
      nextOffset,
      ...(nextOffset < this.#to && { more: true }),
      ...(start > (offset === undefined ? 0 : first) && { skipped: start }),
    };
  }
}
