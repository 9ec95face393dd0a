const cut = "?…";

/** An address as people see it and the page keeps it: for some servers a key follows its path. */
export const shownAddress = (url: string): string =>
  url.replace(/\/\/[^/?#]*@/, "//").replace(/[?#].*$/s, cut);

export const isCut = (url: string): boolean => url.endsWith(cut);
