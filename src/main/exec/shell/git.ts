import { dirname, join, resolve } from "node:path";
import { type Disk, pathFrom } from "../look.ts";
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

/** They alone print what an object holds that is no commit, also that of a file whose name nobody says. */
const printers = new Set(["show", "diff"]);

/** They mean many things at once, or have git pass over a name that leads nowhere. */
const sweeping = /^--(all|alternate-refs|branches|glob|ignore-missing|reflog|remotes|tags)(=|$)/;

/** What follows them is no revision. */
const valued =
  /^(-[nlGILOSU]|--(after|author|before|committer|decorate-refs[\w-]*|diff-(algorithm|filter)|grep|max-count|since|skip|until))$/;

/** A server's key by its name in some version, where git prints it as it is. */
const ofKey = /:.*\.key$/i;

/** A folder of a version. What git compares there goes by its name within it alone, which may not tell that it is a secret. */
const isFolder = (path: string): boolean => /^:(.*\/)?\.?[^./]*$/.test(path);

/** It means files, and can't be a revision. */
const isPathPattern = (word: string): boolean => /^[^:^@]*[*?[]/.test(word) && !/-g[\da-f]{4}/i.test(word);

/** A revision, or two with dots between, in which each name can only be a commit's; null where one may be a file's. */
function ofCommits(word: string, compared: boolean): string | null {
  const [version] = /^(?:[^:{}]|\{[^{}]*\})*/.exec(word)!;
  const path = word.slice(version.length);
  if (/\^\{(?!commit\}|\}|\/)/.test(version) || !/^(:(?!.*\.\.(?!\/)).*)?$/s.test(path)) return null;
  if (compared && version && isFolder(path)) return null;
  // Only a commit has parents.
  if (/\^([!@]|-\d*)$/.test(version)) return word;
  const parts = version.split(/(\.{2,3})/);
  return parts.map((part, at) => (part && at % 2 === 0 ? `${part}^{commit}` : part)).join("") + path;
}

/** The words of a git command, so that it prints no file that goes by another name than its own; null when it may all the same. */
export async function withoutBlobs(words: string[], folder: string, disk: Disk): Promise<string[] | null> {
  const [program, command = "", ...rest] = words;
  if (program !== "git") return words;
  if (rest.some((word) => ofKey.test(word))) return null;
  if (!printers.has(command)) return words;
  const safe = [program, command];
  for (let at = 0; at < rest.length; at++) {
    const word = rest[at]!;
    if (word === "--") return [...safe, ...rest.slice(at)];
    if (sweeping.test(word)) return null;
    if (valued.test(word) && at + 1 < rest.length)
      // In one word git can't take the value for an option, and what follows that for its value.
      safe.push(`${word}${word.startsWith("--") ? "=" : ""}${rest[++at]}`);
    // Git itself refuses a word that could be both, unless "--" says which.
    else if (
      word.startsWith("-") ||
      (!rest.includes("--") && (isPathPattern(word) || (await disk.isThere(pathFrom(folder, word)))))
    )
      safe.push(word);
    else {
      const commits = ofCommits(word, command === "diff");
      if (commits === null) return null;
      // A tag has words of its own. Git shows nothing when one revision isn't there, and none of them twice; but what may
      // be a file's name needn't be one.
      const isRevision = !/[:*?[]/.test(word) && !(await disk.isThere(pathFrom(folder, commits)));
      if (command === "show" && isRevision) safe.push(word);
      safe.push(commits);
    }
  }
  return safe;
}
