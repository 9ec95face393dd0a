/** What the person has written and not sent, with the names of the files that were to go along. */
export const unsentWords = (text: string, files: readonly string[]): string[] =>
  [text, files.length > 0 ? `附件：${files.map((name) => `「${name}」`).join("")}` : ""].filter((words) =>
    words.trim(),
  );

/** Tells of a chat that was deleted on another device, and of what was written there. */
export const farewellTo = (name: string, words: readonly string[]): string =>
  `「${name}」在别处删掉了。${words.length > 0 ? `刚才写的：${words.join("\n")}` : ""}`;
