/** What the shell itself would act on, or what hides a part of the command from whoever reads it. */
const unfamiliar = /[^\P{C}\t]|[`$\\(){}]|(?<![^ \t;|&])~[^/ \t;|&]/u;

const piece =
  /([ \t]+|(?<![^ \t;|&])2>(?:&1|\/dev\/null)(?![^ \t;|&]))|(&&|\|\|?|;)|'([^'<>]*)'|"([^"<>]*)"|([^ \t'"<>&|;*?[\]^#]+)/y;

/** A longer line takes too long to look into while the windows wait. */
const longest = 4000;

/**
 * The words of each command in a line of plain words, quotes, pipes and lists, as every shell would split it; null
 * for a line with anything else.
 */
export function commandsOf(line: string): string[][] | null {
  if (line.length > longest || unfamiliar.test(line)) return null;
  const commands: string[][] = [];
  let words: string[] = [];
  let word: string | undefined;
  const endWord = () => {
    if (word !== undefined) words.push(word);
    word = undefined;
  };
  for (let at = 0; at < line.length; at = piece.lastIndex) {
    piece.lastIndex = at;
    const found = piece.exec(line);
    if (!found) return null;
    const [, gap, end, ...texts] = found;
    if (gap === undefined && end === undefined) {
      word = (word ?? "") + texts.find((text) => text !== undefined);
      continue;
    }
    endWord();
    if (end === undefined) continue;
    commands.push(words);
    words = [];
  }
  endWord();
  return [...commands, words].filter(({ length }) => length > 0);
}
