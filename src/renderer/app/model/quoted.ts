import type { ChatLine } from "./lines.ts";
import { plain } from "./text.ts";
import { isMessage, type Message, writtenIn } from "./written.ts";

/** Where a mark stood in a text, its quote may have a blank or none; square brackets are others there. */
const letters = (text: string): string => plain(text).replace(/[\s*_~`#>|\\[\]［］]+/g, "");

/** A question about a file quotes its name. */
const fileIn = (quote: string): string | undefined => /^文件「(.+)」$/.exec(quote)?.[1];

/** Whether a quote is of a message; a table, a file of the Bot's and a coding session are named by nothing that was said. */
export const leadsBack = (quote: string): boolean =>
  !/^(?:「表格|你工作区里的文件「|[\da-f]{4} · )/.test(quote);

/**
 * The last message before the answer that begins with these words, or has them in it: a part can be quoted, too. The
 * words of a question about a file lead to the message that brought it.
 */
export function quoted(
  lines: readonly ChatLine[],
  answer: string,
  quote: string,
  filesOf = ({ files }: Message): readonly string[] => files,
): ChatLine | undefined {
  const at = lines.findIndex(({ id }) => id === answer);
  const messages = (at < 0 ? lines : lines.slice(0, at)).filter(isMessage);
  const file = fileIn(quote);
  const source = file && messages.findLast((line) => filesOf(line).includes(file));
  if (source) return source;
  const words = letters(quote).replace(/…$/, "");
  if (!words) return undefined;
  const before = messages.map((line) => ({ line, text: letters(writtenIn(line)) }));
  const found =
    before.findLast(({ text }) => text.startsWith(words)) ??
    before.findLast(({ text }) => text.includes(words));
  return found?.line;
}
