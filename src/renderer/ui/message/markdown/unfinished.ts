import { openAddress } from "./addresses.ts";
import { shortUrl } from "./links.ts";
import { seekRun } from "./sign-runs.ts";

const marksAlone =
  /^[\s>]*(?:(?:[-+*]|\d{1,9}[.)])\s+)?(?:[-+*_=#|:$~]+|`+|(?:`{3,}|~{3,})[^`]*|\d{1,9}[.)]?|\\\[?|\[(?:[ xX]?|\^[^\]]*)\]?)?\s*$/;

/** Where a link of the text leads, or what may still become that. */
const definition = /^ {0,3}\[[^\]]*(?:\]?$|\]:)/;

/** Whether a last line does not tell yet what it begins. */
export const isHeld = (line: string): boolean =>
  (line.length < 100 && marksAlone.test(line)) || definition.test(line);

/** The text with its finished code left out, and all else at its place. */
export function outsideCode(text: string): string {
  if (!text.includes("`")) return text;
  const closing = seekRun(text);
  let outside = "";
  for (const { 0: marks, index } of text.matchAll(/`+/g)) {
    const end = index < outside.length ? Number.POSITIVE_INFINITY : closing(marks, index + marks.length);
    if (end < text.length) {
      outside += text.slice(outside.length, index);
      outside += " ".repeat(end + marks.length - index);
    }
  }
  return outside + text.slice(outside.length);
}

/**
 * The text of a block that is still being written, as it will look: what was opened counts as closed, and half a mark,
 * formula or link waits for its other half.
 */
export function completed(text: string): string {
  const code = /`+/.exec(outsideCode(text));
  if (!code) return closed(text);
  const before = text.slice(0, code.index);
  const inside = text.slice(code.index + code[0].length).replace(/(?<!`)`+$/, "");
  if (!inside.trim()) return closed(before);
  return before + code[0] + inside + code[0] + openMarks(before);
}

/** The same for a table's text, of which the last cell is open. */
export function completedTable(text: string): string {
  const cell = Math.max(text.lastIndexOf("|"), text.lastIndexOf("\n")) + 1;
  return text.slice(0, cell) + completed(text.slice(cell));
}

/** Of a link its words are shown; numbers wait, as the signs of notes do, to tell whether their brackets stay. */
const halfLink = new RegExp(
  String.raw`(^|[^\w\]\\])!?\[(?:\^[^\]]*|((?:[^[\]^]|\[[^[\]]*\])(?:[^[\]]|\[[^[\]]*\])*(?:\[[^[\]]*)?)` +
    String.raw`(?:\](?:\((?:[^()\s]|\([^()\s]*\))*(?:\([^()\s]*)?(?:\s+(?:["'][^"']*["']?)?)?)?)?)?$`,
);

function closed(text: string): string {
  const whole = text.slice(0, formulaStart(outsideCode(text)));
  const marker = whole.indexOf("[[", whole.lastIndexOf("]", whole.length - 2) + 1);
  const shown = (marker < 0 ? whole : whole.slice(0, marker))
    .replace(/<(?:br?\s*\/?|h|ht|htt|https?(?::[^\s<>]*)?)?$/i, "")
    .replace(/(?:(?:\\|(?<![*_~]))[*_~]+|(?<!\$)\$|\\|&#?\w{0,8})$/, "")
    .replace(halfLink, (_, before: string, words = "") => before + (/^\[?\d+\]?$/.test(words) ? "" : words))
    .trimEnd();
  return withLabel(shown) + openMarks(shown);
}

/** Half an address leads nowhere yet, but says already what its link will, as far as that is sure. */
function withLabel(text: string): string {
  const at = openAddress(text);
  if (at === undefined || text.endsWith("`")) return text;
  const address = text
    .slice(at)
    .replace(/^www/i, "http://$&")
    .replace(/([^/])\/[^/]*$/, "$1");
  const label = URL.canParse(address) ? shortUrl(address) : "";
  return text.slice(0, at) + label.replace(/[!-/:-@[-`{-~]/g, "\\$&");
}

/** Where a formula begins that has no end yet. */
function formulaStart(text: string): number {
  const dollars = text.split("$$").length % 2 === 0 ? text.lastIndexOf("$$") : text.length;
  const round = text.lastIndexOf("\\(");
  const square = text.lastIndexOf("\\[");
  return Math.min(
    dollars,
    round >= 0 && !/\\\)|\n/.test(text.slice(round)) ? round : text.length,
    square >= 0 && !text.includes("\\]", square) ? square : text.length,
  );
}

/** What closes the emphasis that is open at the end of the text. */
function openMarks(text: string): string {
  const open: string[] = [];
  for (const { 0: mark, index } of outsideCode(text).matchAll(/(?<!\\)(?:\*+|~~)/g)) {
    if (open.at(-1) === mark) open.pop();
    else if (/^\S/.test(text.slice(index + mark.length)) && !/[a-z\d]/i.test(text[index - 1] ?? ""))
      open.push(mark);
  }
  return open.reverse().join("");
}
