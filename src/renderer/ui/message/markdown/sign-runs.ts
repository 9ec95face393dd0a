/** Finds where a sign begins next; for a text that is searched from its start towards its end. */
export type Seek = (sign: string, from: number) => number;

/** No part of the text is searched twice for the same sign. Without one the answer is `Infinity`. */
function seeker(find: (sign: string, from: number) => number): Seek {
  const known = new Map<string, number>();
  return (sign, from) => {
    let at = known.get(sign) ?? -1;
    if (at < from) {
      at = find(sign, from);
      if (at < 0) at = Number.POSITIVE_INFINITY;
      known.set(sign, at);
    }
    return at;
  };
}

export const seekText = (text: string): Seek => seeker((sign, from) => text.indexOf(sign, from));

export const runLength = (text: string, at: number): number => {
  let end = at + 1;
  while (text[end] === text[at]) end++;
  return end - at;
};

/** For a run of one letter, which is part of no longer run. */
export const seekRun = (text: string): Seek =>
  seeker((run, from) => {
    let at = text.indexOf(run, from);
    for (; at >= 0; at = text.indexOf(run, at)) {
      const length = runLength(text, at);
      if (length === run.length) break;
      at += length;
    }
    return at;
  });
