import { cut, text } from "./read.ts";

/** What can't be seen, without the joiners of emoji. */
const unseen =
  /(?!(?<=\p{Extended_Pictographic}|\p{Emoji_Modifier}|\ufe0f)\u200d\p{Extended_Pictographic})(?:[\p{Cc}\p{Cf}\u2028\u2029]|[\u{e0100}-\u{e01ef}]|[\u115f\u1160\u2800\u3164\uffa0])/gu;

/** Letters that look like Latin ones. Of the Greek those that formulas are written with don't. */
const alike = /[\p{Script=Cyrillic}\p{Script=Armenian}\p{Script=Cherokee}ΑΒΕΖΗΙΚΜΝΟΡΤΥΧαικνορυχϲϳɑɡıſ]/gu;

const writtenOut = (mark: string): string => `\\u{${mark.codePointAt(0)?.toString(16)}}`;

/**
 * Writes out the characters that would hide or reorder what follows them, or pass for others within a Latin word, so that
 * a command shows whole.
 */
export const visible = (command: string): string =>
  command
    .replace(unseen, (mark) => (mark === "\n" || mark === "\t" ? mark : writtenOut(mark)))
    .replace(/[^\P{L}\p{Script=Han}]+/gu, (word) =>
      /[a-z]/i.test(word) ? word.replace(alike, writtenOut) : word,
    );

/** Without what a Bot would read and a person can't. */
export const legible = (words: string): string => words.replace(unseen, "");

const most = 300;

/** What a Bot calls something, as one line to take in at a glance, which breaks or reorders nothing around it. */
export function oneLine(words: string): string {
  const line = cut(words, most + 1).replace(/[\p{Cc}\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]/gu, " ");
  return line.length > most ? `${cut(line, most)}…` : line;
}

/** What a Bot wrote, to stand between 「 and 」: it can't end the quotation and go on as if the application spoke. */
export const quotable = (words: string): string =>
  words.replace(/[「『]([^「」『』]*)[」』]|[「」『』]/g, (_, within?: string) =>
    within === undefined ? "" : `『${within}』`,
  );

/** What a Bot calls something, within a sentence of the application's. */
export const quotation = (words: string): string => `「${quotable(oneLine(words))}」`;

/** What something calls itself, as one line; nothing where nobody could see a letter of it. */
export function nameIn(value: unknown): string | undefined {
  const name = oneLine(text(value)).trim();
  return /[^\p{DI}\p{C}\p{Z}\u2800]/u.test(name) ? name : undefined;
}
