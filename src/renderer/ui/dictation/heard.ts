/** How much of a text is what an earlier hearing of it held: the later one may have other words and marks there. */
function endOfHeard(earlier: string, text: string): number {
  if (text.startsWith(earlier)) return earlier.length;
  let same = 0;
  while (earlier[same] === text[same]) same++;
  const [old, now] = [earlier.slice(same), text.slice(same)];
  /** For each beginning of `now`, how many characters it is from `old`. */
  let apart = Array.from({ length: now.length + 1 }, (_, index) => index);
  for (const [row, letter] of Array.from(old).entries()) {
    const next = [row + 1];
    for (let at = 1; at <= now.length; at++) {
      const other = Math.min(apart[at]!, next[at - 1]!) + 1;
      next.push(Math.min(other, apart[at - 1]! + (now[at - 1] === letter ? 0 : 1)));
    }
    apart = next;
  }
  return same + apart.lastIndexOf(Math.min(...apart));
}

/**
 * Puts what is heard behind what stands in a field. Each hearing takes the place of the one before, as long as the
 * person leaves that as it is; what they change stays, and only what is said from then on is added.
 */
export function createHeard(typed: string): (heard: string, field: string) => string {
  let front = typed.trimEnd();
  let written = typed;
  /** Of what was heard, the part that is the person's by now. */
  let theirs = "";
  let last = "";
  return (heard, field) => {
    if (field !== written) {
      theirs = last;
      front = theirs ? field : field.trimEnd();
    }
    last = heard;
    const end = endOfHeard(theirs, heard);
    theirs = heard.slice(0, end);
    const rest = heard.slice(end);
    const blank = front && !theirs && rest ? " " : "";
    written = front + blank + (/(?:^|\s)$/.test(front) ? rest.trimStart() : rest);
    return written;
  };
}
