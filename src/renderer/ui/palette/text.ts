/** The words of a search; quotation marks around it mean nothing. */
export const wordsOf = (search: string): string[] =>
  fold(search.trim().replace(/^["“”]+|["“”]+$/g, ""))
    .split(/\s+/)
    .filter((word) => word !== "");

/** Lower case in which every letter stays where it was. */
export function fold(text: string): string {
  const lower = text.toLowerCase();
  if (lower.length === text.length) return lower;
  return Array.from(text, (letter) => {
    const small = letter.toLowerCase();
    return small.length === letter.length ? small : letter;
  }).join("");
}

/** The text from shortly before the first word that was found. */
export function excerpt(text: string, words: readonly string[], room = 18): string {
  const folded = fold(text);
  const found = words.map((word) => folded.indexOf(word)).filter((at) => at >= 0);
  const first = found.length > 0 ? Math.min(...found) : 0;
  // Half a character is none.
  return first > room ? `…${text.slice(first - room).replace(/^[\uDC00-\uDFFF]/, "")}` : text;
}

interface Run {
  text: string;
  hit: boolean;
}

/** The text cut where the words begin and end. */
export function marks(text: string, words: readonly string[]): Run[] {
  const folded = fold(text);
  const hit = new Uint8Array(text.length);
  for (const word of words) {
    for (let at = folded.indexOf(word); at >= 0; at = folded.indexOf(word, at + word.length)) {
      hit.fill(1, at, at + word.length);
    }
  }
  const runs: Run[] = [];
  for (let from = 0, to = 0; from < text.length; from = to) {
    while (to < text.length && hit[to] === hit[from]) to++;
    runs.push({ text: text.slice(from, to), hit: hit[from] === 1 });
  }
  return runs;
}

/** How long ago a message was written; empty without a time. */
export function ago(at: number | undefined, now = Date.now()): string {
  if (!at) return "";
  const minutes = Math.max(1, Math.round((now - at) / 60_000));
  if (minutes < 60) return `${minutes} 分钟前`;
  const hours = Math.round(minutes / 60);
  if (hours < 24) return `${hours} 小时前`;
  const days = Math.round(hours / 24);
  return days < 30 ? `${days} 天前` : `${Math.round(days / 30)} 个月前`;
}
