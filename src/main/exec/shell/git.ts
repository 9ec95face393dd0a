import { dirname, join, resolve } from "node:path";
import type { Disk } from "../look.ts";
import { areHarmless, bringBack } from "./git-settings.ts";

/** How an index marks a repository within the repository, whose own settings count when git looks for changes. */
const mark = Buffer.from("\0\0\xe0\0", "latin1");
/** From there to the path, in either kind of entry. */
const toPath = [38, 40];
const mostWithin = 200;

/** The folders of the repositories within a repository; null when its index doesn't say them plainly. */
function foldersWithin(index: Buffer): string[] | null {
  const folders: string[] = [];
  const isCompressed = index[7] === 4;
  for (let at = index.indexOf(mark); at >= 0; at = index.indexOf(mark, at + 1)) {
    // Entries begin at each eighth byte: elsewhere it is a file's size, or a part of its number.
    if (!isCompressed && at % 8 !== 4) continue;
    for (const start of toPath.map((way) => at + way)) {
      const path = index.toString("utf8", start, index.indexOf(0, start));
      // In its fourth version a path may be only the end of one.
      if (isCompressed || path.includes("\ufffd") || folders.length > mostWithin) return null;
      if (path) folders.push(path);
    }
  }
  return folders;
}

const attributes = ".gitattributes";

/** The files of a repository that say how git compares others. */
function attributesWithin(index: Buffer): string[] {
  const files: string[] = [];
  for (let at = index.indexOf(attributes); at >= 0; at = index.indexOf(attributes, at + 1)) {
    // Before the path stands its length, or another zero.
    const from = index.lastIndexOf(0, at) + 1;
    for (const start of [from, from + 1]) files.push(index.toString("utf8", start, at + attributes.length));
  }
  return files;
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
  const speaking = [join(shared, "info/attributes"), join(folder, attributes)];
  for (const { name } of await disk.entries(own)) {
    if (!/^(shared)?index/.test(name)) continue;
    const index = await disk.content(join(own, name));
    speaking.push(...attributesWithin(index).map((file) => join(folder, file)));
    const others = foldersWithin(index);
    if (!others) return false;
    for (const other of others) if (!(await isPlain(join(folder, other), disk, true))) return false;
  }
  for (const file of speaking) if (bringBack(await textOf(file, disk))) return false;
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
const valued =
  /^(-[nSGU]|--(after|author|before|committer|decorate-refs[\w-]*|grep|max-count|since|skip|until))$/;

/** A server's key by its name in some version, where git prints it as it is. */
const ofKey = /:.*\.key$/i;

/** A revision, or two with dots between, in which a bare number can only be a commit's. */
const ofCommits = (word: string): string =>
  word.replace(/(^\^?|\.\.|-g)([\da-f]{4,64})(?=\.\.|$)/gi, "$1$2^{commit}");

/** The words of a git command, so that it prints no file by its number alone; null when one may be meant all the same. */
export async function withoutBlobs(words: string[], folder: string, disk: Disk): Promise<string[] | null> {
  const [program, command = "", ...rest] = words;
  if (program !== "git" || !printers.has(command)) return words;
  if (rest.some((word) => ofKey.test(word))) return null;
  const safe = [program, command];
  for (let at = 0; at < rest.length; at++) {
    const word = rest[at]!;
    if (word === "--") return [...safe, ...rest.slice(at)];
    const path = join(folder, word);
    if (valued.test(word) && at + 1 < rest.length)
      // In one word git can't take the value for an option, and what follows that for its value.
      safe.push(`${word}${word.startsWith("--") ? "=" : ""}${rest[++at]}`);
    else if (word.startsWith("-")) safe.push(word);
    else if (/\^\{(?!commit\}|tree\}|\/)/.test(word)) return null;
    // Git itself refuses a word that could be both, unless "--" says which.
    else if (!rest.includes("--") && ((await disk.isFolder(path)) || (await disk.content(path)).length > 0))
      safe.push(word);
    else safe.push(ofCommits(word));
  }
  return safe;
}
