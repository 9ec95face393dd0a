import { type Disk, pathFrom, tooMuch, Unseen } from "../look.ts";
import { any, type Command, one } from "./command-line.ts";

export const isPattern = (text: string): boolean => text.includes(any) || text.includes(one);
const asWritten = (text: string): string => text.replaceAll(any, "*").replaceAll(one, "?");

/** Whether a name is like a pattern. It never goes back further than to the last "*", however both were made. */
function isLike(name: string, wanted: readonly string[]): boolean {
  const letters = [...name];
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
 * shells differ in, or what a name could hide, is for the person to see: then null. `take` hears of each name.
 */
async function namesLike(
  word: string,
  folder: string,
  disk: Disk,
  take: (name: string) => void,
): Promise<string[] | null> {
  if (!isPattern(word)) return [word];
  if (word.includes(any + any) || word.split(any).length > mostStars) return null;
  const parts = word.split("/");
  const first = parts.findIndex(isPattern);
  let found = [parts.slice(0, first).join("/") + (first > 0 ? "/" : "")];
  for (const [index, part] of parts.slice(first).entries()) {
    const slash = first + index < parts.length - 1 ? "/" : "";
    const wanted = [...part];
    const fits = (name: string) =>
      isPattern(part)
        ? (part.startsWith(".") || !name.startsWith(".")) && isLike(name, wanted)
        : name === part;
    const next: string[] = [];
    for (const before of found) {
      const entries = part ? await disk.entries(pathFrom(folder, before)) : [];
      const names = part ? entries.map(({ name }) => name).filter(fits) : [""];
      for (const name of names) {
        if (slash && !(await disk.isFolder(pathFrom(folder, before + name)))) continue;
        take(before + name);
        next.push(before + name + slash);
      }
    }
    found = next;
  }
  if (found.some((name) => /[\\\p{C}]/u.test(name))) return null;
  return found.length > 0 ? found.sort() : [asWritten(word)];
}

/** The commands with the names that they mean in place of patterns; null for what shells read differently. */
export async function resolved(
  commands: readonly Command[],
  folder: string,
  disk: Disk,
): Promise<Command[] | null> {
  let bytes = 0;
  const take = (name: string) => {
    bytes += Buffer.byteLength(name) + 4;
    if (bytes > mostBytes) throw new Unseen(tooMuch);
  };
  const all: Command[] = [];
  for (const command of commands) {
    const words: string[] = [];
    for (const word of command.words) {
      const names = await namesLike(word, folder, disk, take);
      if (!names) return null;
      words.push(...names);
    }
    all.push({ ...command, words });
  }
  return all;
}
