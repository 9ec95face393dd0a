/** Chinese, Japanese and Korean letters and their punctuation, which stand without blanks between them. */
const wide =
  /[\u1100-\u11ff\u2e80-\u303f\u3041-\u33ff\u3400-\u4dbf\u4e00-\ua4cf\uac00-\ud7ff\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef]|[\ud840-\ud8bf][\udc00-\udfff]/;

const punctuation = /[\p{P}\p{S}]/u;

export const isWide = (letter: string): boolean => wide.test(letter);

export const isPunctuation = (letter: string): boolean => punctuation.test(letter) && !wide.test(letter);

export const isLetter = (letter: string): boolean => /[\p{L}\p{N}]/u.test(letter);

/** True for the start and the end of a text too. */
export const isSpace = (letter: string): boolean => letter === "" || /\s/.test(letter);

export const letterBefore = (text: string, at: number): string => {
  const last = text.charCodeAt(at - 1);
  return text.slice(Math.max(0, at - (last >= 0xdc00 && last < 0xe000 ? 2 : 1)), at);
};

export const letterAt = (text: string, at: number): string =>
  at < text.length ? String.fromCodePoint(text.codePointAt(at)!) : "";
