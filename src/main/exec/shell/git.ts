import { dirname, join, resolve } from "node:path";
import type { Disk } from "../look.ts";

/**
 * A repository may name programs that git runs while it only reads. What nobody was asked about runs with these settings
 * in place of its own.
 */
const overruled: Readonly<Record<string, string>> = {
  "core.alternateRefsCommand": "true",
  "core.fsmonitor": "false",
  "core.hooksPath": "/dev/null",
  "gpg.program": "false",
  "gpg.ssh.program": "false",
  "gpg.x509.program": "false",
  "safe.bareRepository": "explicit",
};

export const readingGit: NodeJS.ProcessEnv = {
  GIT_OPTIONAL_LOCKS: "0",
  GIT_NO_LAZY_FETCH: "1",
  GIT_CONFIG_COUNT: String(Object.keys(overruled).length),
  ...Object.fromEntries(
    Object.entries(overruled).flatMap(([key, value], index) => [
      [`GIT_CONFIG_KEY_${index}`, key],
      [`GIT_CONFIG_VALUE_${index}`, value],
    ]),
  ),
};

/** What git itself writes into a repository, and people say there of themselves. Anything else may run or read more. */
const harmless = new Set([
  ...Object.keys(overruled).map((key) => key.toLowerCase()),
  ...`repositoryformatversion filemode bare logallrefupdates ignorecase precomposeunicode symlinks hidedotfiles
  sharedrepository autocrlf eol safecrlf quotepath longpaths sparsecheckout sparsecheckoutcone`
    .split(/\s+/)
    .map((name) => `core.${name}`),
  ..."url pushurl fetch push mirror prune tagopt promisor partialclonefilter"
    .split(" ")
    .map((name) => `remote.${name}`),
  "extensions.partialclone",
  "extensions.worktreeconfig",
  "lfs.repositoryformatversion",
]);
const harmlessSections = new Set(["branch", "submodule", "user", "pull", "push"]);

const sectionHead = /^\[([\w-]+)(?: +"[^"\\]*")?\]/;
const setting = /^([a-z][a-z\d-]*)(?: *=([^\\]*))?$/i;

/** No repository has that much to say. */
const mostSettings = 1_000_000;

/** Whether settings hold only what is harmless. The files that they speak of have to be those around them. */
function areHarmless(settings: string, isOwnFolder: (path: string) => boolean): boolean {
  let section = "";
  return settings.split("\n").every((line) => {
    const text = line.trim();
    const head = sectionHead.exec(text);
    section = head?.[1]?.toLowerCase() ?? section;
    const rest = text.slice(head?.[0].length).trim();
    if (!rest || /^[#;]/.test(rest)) return true;
    const [, name, value = ""] = setting.exec(rest) ?? [];
    if (name === undefined) return false;
    const key = `${section}.${name.toLowerCase()}`;
    if (key === "core.worktree") return isOwnFolder(value.trim());
    return harmlessSections.has(section) || harmless.has(key);
  });
}

/** How an index marks a repository within the repository, whose own settings count when git looks for changes. */
const nested = Buffer.from("\0\0\xe0\0", "latin1");

/** Where git keeps what it never quotes in a complaint. */
const unquoted = /^([\da-f]{2}|pack|hooks|modules|lfs)$/;

/** Git quotes what it can't read of its own files, and a link would make any file one of them. */
async function strays(own: string, disk: Disk): Promise<boolean> {
  const folders = [own];
  for (const folder of folders)
    for (const entry of await disk.entries(folder)) {
      const path = join(folder, entry.name);
      if (entry.isSymbolicLink()) return true;
      if (entry.isDirectory() && !unquoted.test(entry.name)) folders.push(path);
      if (folder === own && /^(shared)?index/.test(entry.name) && (await disk.content(path)).includes(nested))
        return true;
    }
  return false;
}

const textOf = async (path: string, disk: Disk): Promise<string> => String(await disk.content(path));

async function isPlain(folder: string, disk: Disk): Promise<boolean> {
  // A folder may be a repository itself, without any ".git".
  if ((await disk.content(join(folder, "HEAD"))).length > 0 && (await disk.isFolder(join(folder, "objects"))))
    return false;
  const entry = join(folder, ".git");
  const pointer = await textOf(entry, disk);
  if (!pointer && !(await disk.isFolder(entry))) return true;
  const own = pointer ? resolve(folder, pointer.replace(/^gitdir:/, "").trim()) : entry;
  const shared = resolve(own, (await textOf(join(own, "commondir"), disk)).trim());
  for (const path of [join(shared, "config"), join(own, "config.worktree")]) {
    const isOwnFolder = (worktree: string) => resolve(own, worktree) === folder;
    const settings = await textOf(path, disk);
    if (settings.length > mostSettings || !areHarmless(settings, isOwnFolder)) return false;
  }
  return !(await strays(own, disk)) && (shared === own || !(await strays(shared, disk)));
}

/**
 * A repository around a folder has git run programs of its own choice, or read elsewhere, even while it only reads. Git
 * passes over a repository that is broken, so all around the folder count.
 */
export async function isHijacked(folder: string, disk: Disk): Promise<boolean> {
  for (let here = await disk.real(folder); ; here = dirname(here)) {
    if (!(await isPlain(here, disk))) return true;
    if (here === dirname(here)) return false;
  }
}
