import type { StreamParser } from "@codemirror/streamparser";

/** Reads code of one language line by line. */
export type Language = StreamParser<unknown>;

const loaded = new Map<string, Language | undefined>();

/** Behind the name a Bot may say more, such as a file's: "python:main.py". */
const keyOf = (name: string): string => name.toLowerCase().replace(/[:,{].*/, "");

/** The language of that name, if it is here already. */
export const languageOf = (name: string): Language | undefined => loaded.get(keyOf(name));

/** Brings the language of that name; nothing for one that is not known or can't be had. */
export async function loadLanguage(name: string): Promise<Language | undefined> {
  const key = keyOf(name);
  if (!loaded.has(key)) {
    const language = await import("./grammars.ts")
      .then(({ loaders }) => loaders.get(key)?.())
      .catch(() => undefined);
    if (language) loaded.set(key, language);
  }
  return loaded.get(key);
}
