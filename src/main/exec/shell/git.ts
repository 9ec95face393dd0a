import { dirname, join, resolve } from "node:path";
import type { Disk } from "../look.ts";
import type { Command } from "./command-line.ts";
import { areHarmless, type Repository } from "./git-settings.ts";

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

const namesBranch = async (own: string, disk: Disk): Promise<boolean> =>
  /^(ref:\s*refs\/|[\da-f]{40})/i.test(await textOf(join(own, "HEAD"), disk));

/** Git takes this folder for a repository; it passes over one that is broken. */
const isWhole = async (own: string, disk: Disk): Promise<boolean> =>
  (await namesBranch(own, disk)) &&
  (await disk.isFolder(`${own}/objects/.`)) &&
  (await disk.isFolder(`${own}/refs/.`));

/** Where the repository of a folder keeps what is this folder's own, and what others of it share; null without any. */
async function partsOf(folder: string, disk: Disk): Promise<{ own: string; shared: string } | null> {
  const entry = join(folder, ".git");
  const pointer = await textOf(entry, disk);
  if (!pointer && !(await disk.isFolder(entry))) return null;
  const own = pointer ? resolve(folder, pointer.replace(/^gitdir:/, "").trim()) : entry;
  return { own, shared: resolve(own, (await textOf(join(own, "commondir"), disk)).trim()) };
}

/** Whether the repository of a folder, if it has one, leaves git to itself; and so do those within it. */
async function isPlain(folder: string, disk: Disk, within = false): Promise<boolean> {
  const parts = await partsOf(folder, disk);
  if (!parts) return true;
  const { own, shared } = parts;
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
 * The repository around a folder, without a shared one where there is none; null where it has git run programs of its own
 * choice, or read elsewhere, even while it only reads.
 */
export async function repositoryAround(folder: string, disk: Disk): Promise<Repository | null> {
  for (let here = await disk.real(folder); ; here = dirname(here)) {
    // A folder may be a repository itself, without any ".git".
    if ((await namesBranch(here, disk)) || !(await isPlain(here, disk))) return null;
    const entry = join(here, ".git");
    if ((await disk.content(entry)).length > 0 || (await isWhole(entry, disk))) {
      const { shared } = (await partsOf(here, disk))!;
      return { shared, attributes: await textOf(join(shared, "info/attributes"), disk) };
    }
    if (here === dirname(here)) return { shared: "", attributes: "" };
  }
}

/** A command without the words that change nothing where nobody was asked. */
export const withoutIdle = ({ words, ...command }: Command): Command => ({
  ...command,
  words: words.filter(
    (word, at) => words[0] !== "git" || !(word === "--no-textconv" || (word === "--no-pager" && at === 1)),
  ),
});

/** They print what an object holds, also that of a file whose name nobody says. */
const printers = new Set(["show", "diff", "log", "reflog", "stash"]);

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
    const word = rest[at]!.replace(/\^\{\}$/, "^{commit}");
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
