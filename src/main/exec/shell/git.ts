import { dirname, join, resolve } from "node:path";
import type { Disk } from "../look.ts";
import { areHarmless } from "./git-settings.ts";

/** How an index marks a repository within the repository, whose own settings count when git looks for changes. */
const mark = Buffer.from("\0\0\xe0\0", "latin1");
/** From there to the path, in either kind of entry. */
const toPath = [38, 40];
const mostWithin = 200;

/** The folders of the repositories within a repository; null when its index doesn't say them plainly. */
function foldersWithin(index: Buffer): string[] | null {
  const folders: string[] = [];
  for (let at = index.indexOf(mark); at >= 0; at = index.indexOf(mark, at + 1))
    for (const start of toPath.map((way) => at + way)) {
      const path = index.toString("utf8", start, index.indexOf(0, start));
      // In its fourth version a path may be only the end of one.
      if (index[7] === 4 || path.includes("\ufffd") || folders.length > mostWithin) return null;
      if (path) folders.push(path);
    }
  return folders;
}

/** Where git keeps what it never quotes in a complaint. */
const unquoted = /^([\da-f]{2}|pack|hooks|modules|lfs)$/;

/** Git quotes what it can't read of its own files, and a link would make any file one of them. */
async function holdsLinks(own: string, disk: Disk): Promise<boolean> {
  const folders = [own];
  for (const folder of folders)
    for (const entry of await disk.entries(folder)) {
      if (entry.isSymbolicLink()) return true;
      if (entry.isDirectory() && !unquoted.test(entry.name)) folders.push(join(folder, entry.name));
    }
  return false;
}

const textOf = async (path: string, disk: Disk): Promise<string> => String(await disk.content(path));

/** Git takes this folder for a repository; it passes over one that is broken. */
const isWhole = async (own: string, disk: Disk): Promise<boolean> =>
  /^(ref: refs\/|[\da-f]{40}\s*$)/.test(await textOf(join(own, "HEAD"), disk)) &&
  (await disk.isFolder(`${own}/objects/.`)) &&
  (await disk.isFolder(`${own}/refs/.`));

/** Whether the repository of a folder, if it has one, leaves git to itself; and so do those within it. */
async function isPlain(folder: string, disk: Disk, within = false): Promise<boolean> {
  const entry = join(folder, ".git");
  const pointer = await textOf(entry, disk);
  if (!pointer && !(await disk.isFolder(entry))) return true;
  const own = pointer ? resolve(folder, pointer.replace(/^gitdir:/, "").trim()) : entry;
  const shared = resolve(own, (await textOf(join(own, "commondir"), disk)).trim());
  const isOwnFolder = (worktree: string) => resolve(own, worktree) === folder;
  for (const path of [join(shared, "config"), join(own, "config.worktree")])
    if (!areHarmless(await textOf(path, disk), within, isOwnFolder)) return false;
  for (const one of new Set([own, shared])) if (await holdsLinks(one, disk)) return false;
  for (const { name } of await disk.entries(own)) {
    if (!/^(shared)?index/.test(name)) continue;
    const others = foldersWithin(await disk.content(join(own, name)));
    if (!others) return false;
    for (const other of others) if (!(await isPlain(join(folder, other), disk, true))) return false;
  }
  return true;
}

/**
 * The repository around a folder has git run programs of its own choice, or read elsewhere, even while it only reads.
 */
export async function isHijacked(folder: string, disk: Disk): Promise<boolean> {
  for (let here = await disk.real(folder); ; here = dirname(here)) {
    // A folder may be a repository itself, without any ".git".
    if ((await isWhole(here, disk)) || !(await isPlain(here, disk))) return true;
    const entry = join(here, ".git");
    const found = (await disk.content(entry)).length > 0 || (await isWhole(entry, disk));
    if (found || here === dirname(here)) return false;
  }
}

/** They print what an object holds, also that of a file whose name nobody says. */
const printers = new Set(["show", "diff", "log"]);

/** What follows them is no revision. */
const valued = /^(-[nSG]|--(after|author|before|committer|grep|max-count|since|skip|until))$/;

/** A revision, or two with dots between, in which a bare number can only be a commit's. */
const ofCommits = (word: string): string =>
  word.replace(/(^\^?|\.\.|-g)([\da-f]{4,64})(?=\.\.|$)/gi, "$1$2^{commit}");

/** The words of a git command, so that it prints no file by its number alone; null when one may be meant all the same. */
export async function withoutBlobs(words: string[], folder: string, disk: Disk): Promise<string[] | null> {
  if (words[0] !== "git" || !printers.has(words[1] ?? "")) return words;
  const end = words.indexOf("--");
  const safe: string[] = [];
  for (const [at, word] of words.entries()) {
    const plain = at < 2 || word.startsWith("-") || valued.test(words[at - 1]!) || (end >= 0 && at > end);
    const path = join(folder, word);
    // Git itself refuses a word that could be both.
    const isPath = !plain && ((await disk.isFolder(path)) || (await disk.content(path)).length > 0);
    if (!plain && /\^\{(?!commit\}|tree\}|\/)/.test(word)) return null;
    safe.push(plain || isPath ? word : ofCommits(word));
  }
  return safe;
}
