import { type Disk, pathFrom, tooMuch, Unseen } from "../look.ts";
import { any, one } from "./command-line.ts";

const isPattern = (text: string): boolean => text.includes(any) || text.includes(one);
const asWritten = (text: string): string => text.replaceAll(any, "*").replaceAll(one, "?");

/** Whether a name is like a pattern. It never goes back further than to the last "*", however both were made. */
export function isLike(name: string, pattern: string): boolean {
  const [letters, wanted] = [[...name], [...pattern]];
  let [at, want, star, from] = [0, 0, -1, 0];
  while (at < letters.length) {
    if (wanted[want] === any) {
      star = want++;
      from = at;
    } else if (wanted[want] === one || wanted[want] === letters[at]) {
      at++;
      want++;
    } else if (star >= 0) {
      want = star + 1;
      at = ++from;
    } else return false;
  }
  return wanted.slice(want).every((letter) => letter === any);
}

/** With more, each name takes long to compare. */
const mostStars = 8;

/** A system hands on no longer line to a program. */
const mostBytes = 100_000;

/**
 * The words that a shell puts in place of one: for a pattern the names like it, or itself when there is none. What
 * shells differ in, or what a name could hide, is for the person to see: then null.
 */
export async function namesLike(word: string, folder: string, disk: Disk): Promise<string[] | null> {
  if (!isPattern(word)) return [word];
  if (word.includes(any + any) || word.split(any).length > mostStars) return null;
  const parts = word.split("/");
  const first = parts.findIndex(isPattern);
  let found = [
    parts
      .slice(0, first)
      .map((part) => `${part}/`)
      .join(""),
  ];
  for (const [index, part] of parts.entries()) {
    if (index < first) continue;
    const slash = index < parts.length - 1 ? "/" : "";
    const next: string[] = [];
    let bytes = 0;
    for (const before of found) {
      const names = (await disk.entries(pathFrom(folder, before))).map(({ name }) => name);
      const fits = isPattern(part)
        ? (name: string) => (part.startsWith(".") || !name.startsWith(".")) && isLike(name, part)
        : (name: string) => name === part;
      for (const name of part ? names.filter(fits) : [""]) {
        if (slash && !(await disk.isFolder(pathFrom(folder, before + name)))) continue;
        bytes += Buffer.byteLength(before + name) + 4;
        if (bytes > mostBytes) throw new Unseen(tooMuch);
        next.push(before + name + slash);
      }
    }
    found = next;
  }
  if (found.some((name) => /[\\\p{C}]/u.test(name))) return null;
  return found.length > 0 ? found.sort() : [asWritten(word)];
}
