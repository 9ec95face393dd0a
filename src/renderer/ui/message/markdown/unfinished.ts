/** A last line that does not tell yet what it begins. */
export const held = /^[\s>]*(?:[-+*_=#|:$~]+|`+|(?:`{3,}|~{3,})[^`]*|\d{1,9}[.)]?|\\\[?|\[[\^ x]?\]?)?\s*$/;

/**
 * The text of a block that is still being written, as it will look: what was opened counts as closed, and half a
 * formula, link or mark waits for its other half.
 */
export function completed(text: string): string {
  const outside = text.replace(/(`+)[^`]+\1(?!`)/g, (code) => "\0".repeat(code.length));
  const code = /`+/.exec(outside);
  if (code) {
    const inside = text.slice(code.index + code[0].length);
    const before = closed(text.slice(0, code.index), outside.slice(0, code.index));
    if (!inside.replace(/`+$/, "").trim()) return before.text + before.marks;
    return text.slice(0, code.index) + code[0] + inside.replace(/`+$/, "") + code[0] + before.marks;
  }
  const { text: kept, marks } = closed(text, outside);
  return kept + marks;
}

/** Up to where the text can be shown, and the marks that close what is open there. */
function closed(text: string, outside: string): { text: string; marks: string } {
  const formula = /(?:\\\((?:(?!\\\)).)*|\\\[(?:(?!\\\])[\s\S])*|\\)$/.exec(outside);
  const dollars = outside.split("$$").length % 2 === 0 ? outside.lastIndexOf("$$") : -1;
  const end = Math.min(formula?.index ?? text.length, dollars < 0 ? text.length : dollars);
  const kept = text
    .slice(0, end)
    .replace(/[*_~]+$/, "")
    .replace(/(^|[^\w\]])!?\[([^[\]]*)(?:\]|\]\([^()\s]*)?$/, "$1$2")
    .replace(/(https?:|www)([/.]\S*)$/i, "$1\\$2");
  const marks = ["**", "~~"].filter((mark) => outside.slice(0, kept.length).split(mark).length % 2 === 0);
  return { text: kept.trimEnd(), marks: marks.join("") };
}
