/** Signs that take no room or turn the reading direction; emoji need the two joiners. */
const unseen = /(?![\u200c\u200d])[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu;

/** A file's name as it reads: without signs that could pass "x.command" off as a picture. */
export const plainFileName = (name: string): string => name.replace(unseen, "");

/** So many blanks push a name's ending out of the field in which it is shown. */
const gap = /[\p{Z}\u115f\u1160\u2800\u3164\uffa0]{2,}/gu;

/** The same, as a name that a file can have on any system; it may still be empty or mean a folder. */
export const storableName = (name: string): string =>
  plainFileName(name)
    .replace(gap, " ")
    .replace(/[\\/:*?"<>|]+/g, "_");
