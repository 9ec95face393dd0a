import { unescaped } from "./escapes.ts";

/** Where a link leads. */
export interface Target {
  href: string;
  title?: string;
}

/** The name under which a link's target or a footnote is known. */
export const labelOf = (text: string): string => text.trim().replace(/\s+/g, " ").toLowerCase();

const noteMark = /\[\^([^[\]\s]+)\]/g;

/** The labels of the footnotes that a text names. */
export const notesIn = (text: string): string[] =>
  text.includes("[^") ? Array.from(text.matchAll(noteMark), ([, label]) => labelOf(label!)) : [];

/** A text with the footnotes' numbers in place of their signs, for where nothing can lead to them. */
export const withNumbers = (text: string, notes: ReadonlyMap<string, number>): string =>
  text.replace(noteMark, (mark, label: string) => {
    const number = notes.get(labelOf(label));
    return number ? String(number).replace(/\d/g, (digit) => "⁰¹²³⁴⁵⁶⁷⁸⁹"[Number(digit)]!) : mark;
  });

const angled = String.raw`<((?:[^<>\n\\]|\\.)*)>`;
const title = String.raw`(?:\s+(?:"((?:[^"\\]|\\.)*)"|'((?:[^'\\]|\\.)*)'|\(((?:[^()\\]|\\.)*)\)))?`;
const balanced = String.raw`(?:[^\s()\\]|\\.|\((?:[^\s()\\]|\\.|\([^\s()]*\))*\))`;

const behind = new RegExp(String.raw`\(\s*(?=\S)(?:${angled}|(${balanced}*))${title}\s*\)`, "y");
const defined = new RegExp(String.raw`^\[((?:[^[\]\\]|\\.)+)\]:\s*(?:${angled}|(\S+))${title}[ \t]*(?:\n|$)`);

function targetOf([inAngles, plain = "", ...titles]: (string | undefined)[]): Target {
  const title = titles.find((one) => one !== undefined);
  return { href: unescaped(inAngles ?? plain), ...(title !== undefined && { title: unescaped(title) }) };
}

/** The target in round brackets at this place. */
export function targetAt(text: string, at: number): { target: Target; to: number } | undefined {
  behind.lastIndex = at;
  const [whole, ...parts] = behind.exec(text) ?? [];
  return whole === undefined ? undefined : { target: targetOf(parts), to: at + whole.length };
}

/** The target that the start of a paragraph defines, and the paragraph's rest. */
export function definitionIn(text: string): { label: string; target: Target; rest: string } | undefined {
  const [whole, label, ...parts] = defined.exec(text) ?? [];
  if (whole === undefined) return undefined;
  return { label: labelOf(label!), target: targetOf(parts), rest: text.slice(whole.length) };
}
