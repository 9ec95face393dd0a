/** Writes out the characters that would hide or reorder what follows them, so that a command shows whole. */
export const visible = (text: string): string =>
  text.replace(/[\p{Cc}\p{Cf}\u2028\u2029]/gu, (mark) =>
    mark === "\n" || mark === "\t" ? mark : `\\u{${mark.codePointAt(0)?.toString(16)}}`,
  );
