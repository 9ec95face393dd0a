import { type Block, createReader } from "../src/renderer/ui/message/markdown/blocks.ts";
import { readInline } from "../src/renderer/ui/message/markdown/inline.ts";
import { longText, texts } from "../src/renderer/ui/message/specimen/texts.ts";

const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;

/** What six characters more cost in an answer of that length, in µs. */
function word(length: number, unbroken = false): number {
  const long = longText(length + 3000);
  const text = unbroken ? long.replace(/\s+/g, " ") : long;
  const read = createReader();
  read(text.slice(0, length), true);
  const times = Array.from({ length: 500 }, (_, index) => {
    const began = performance.now();
    read(text.slice(0, length + 6 * (index + 1)), true);
    return (performance.now() - began) * 1000;
  });
  return median(times);
}

/** Reads a text down to its inline marks. */
function whole(text: string): void {
  const { blocks, references } = createReader()(text);
  const visit = (block: Block): void => {
    if (block.kind === "paragraph" || block.kind === "heading") readInline(block.text, references);
    else if (block.kind === "quote") block.blocks.forEach(visit);
    else if (block.kind === "list") for (const item of block.items) item.blocks.forEach(visit);
  };
  blocks.forEach(visit);
}

function answers(): number {
  const all = Object.values(texts);
  const began = performance.now();
  for (let index = 0; index < 200; index++) whole(all[index % all.length]!);
  return performance.now() - began;
}

export const cases = [
  {
    name: "six characters more of an answer",
    run: () => ({
      "behind 100, µs": word(100),
      "behind 20,000, µs": word(20_000),
      "behind 20,000 in one paragraph, µs": word(20_000, true),
    }),
  },
  { name: "200 answers of a chat", run: () => ({ "the first time, ms": answers(), "again, ms": answers() }) },
];
