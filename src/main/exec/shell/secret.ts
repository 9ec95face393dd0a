import { readdirSync, realpathSync, statSync } from "node:fs";
import { basename, join, relative, resolve, sep } from "node:path";

/** Where a command runs, and whose secrets it could reach. */
export interface Surroundings {
  folder: string;
  home: string;
  /** The application's own data folder. */
  data: string;
}

/**
 * Compared as a Mac's disk compares names: "K" may also be written as the sign for kelvin. Below "/.vol" it knows every
 * file by its number alone.
 */
const secretName =
  /\.(ssh|aws|gnupg|netrc|npmrc|kube|docker|pgpass)|keychains|id_(rsa|dsa|ecdsa|ed25519)|_history|cookies|credentials|gateway\.token|\/\.vol\/|\.(env|pem|p12)(?![a-z\d_])/iu;

const escaped = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

const inside = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`);
};

/** The path as the disk has it, links followed; as it stands when nothing is there. */
function real(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}

/** A word of a command as the path that it may be. */
export const pathOf = (word: string, { folder, home }: Surroundings): string =>
  real(resolve(folder, word.replace(/^~(?=\/|$)/, home)));

/** The text speaks of keys, credentials or histories, however it is quoted. */
export const namesSecret = (text: string, { data }: Surroundings): boolean => {
  const plain = text.replace(/['"\\]/g, "");
  return secretName.test(plain) || new RegExp(escaped(basename(data)), "iu").test(plain);
};

/** A Mac's disk shows its folders in a second place, too: the data folder goes by its name as well. */
export const isSecret = (path: string, around: Surroundings): boolean =>
  namesSecret(path, around) || inside(real(around.data), path);

const skipped = new Set([".git", "node_modules"]);
const mostEntries = 5000;
/** The windows wait meanwhile, and a disk may be far away. */
const mostMs = 300;

/** Secrets lie somewhere below this folder, also behind links, or it is too large to say that there are none. */
export function holdsSecrets(root: string, around: Surroundings, hidden: boolean): boolean {
  const data = real(around.data);
  const folders = new Set([root]);
  const end = performance.now() + mostMs;
  let seen = 0;
  for (const folder of folders) {
    if (inside(folder, data)) return true;
    const entries = list(folder);
    seen += entries.length;
    if (seen > mostEntries || performance.now() > end) return true;
    for (const entry of entries) {
      if ((!hidden && entry.name.startsWith(".")) || skipped.has(entry.name)) continue;
      const path = join(folder, entry.name);
      const target = entry.isSymbolicLink() ? real(path) : path;
      if (namesSecret(entry.name, around) || (target !== path && isSecret(target, around))) return true;
      if (entry.isDirectory() || (target !== path && isFolder(target))) folders.add(target);
    }
  }
  return false;
}

export function list(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

export const isFolder = (path: string): boolean =>
  statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
