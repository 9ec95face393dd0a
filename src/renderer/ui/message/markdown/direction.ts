import { cut } from "../../../../shared/read.ts";
import type { Block } from "./blocks.ts";

const rightToLeft = /[\p{sc=Hebr}\p{sc=Arab}\p{sc=Syrc}\p{sc=Thaa}\p{sc=Nkoo}\p{sc=Adlm}]/u;

/** What a text holds beside the words that are read: where its links lead, and tags. */
const unread = /\]\([^)\s]*|<[^>]*>/g;

function* textsIn(blocks: readonly Block[]): Generator<string> {
  for (const block of blocks) {
    if (block.kind === "quote") yield* textsIn(block.blocks);
    else if (block.kind === "list") for (const item of block.items) yield* textsIn(item.blocks);
    else if (block.kind === "table") for (const cells of block.rows) yield* cells;
    else yield block.kind === "paragraph" || block.kind === "heading" ? block.text : "";
  }
}

/**
 * The direction of the first letter, looked for near the start. The browser's own "auto" looks through a text without
 * letters to its end, for each part that is added to it.
 */
export function directionOf(blocks: readonly Block[]): "ltr" | "rtl" {
  let left = 100;
  for (const text of textsIn(blocks)) {
    const [letter] = /\p{L}/u.exec(cut(text, 500).replace(unread, "")) ?? [];
    if (letter) return rightToLeft.test(letter) ? "rtl" : "ltr";
    if (--left === 0) break;
  }
  return "ltr";
}
