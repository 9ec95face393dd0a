import { basename, join, relative, sep } from "node:path";
import { type Disk, pathFrom } from "../look.ts";

/** Where a command runs, and whose secrets it could reach. */
export interface Surroundings {
  folder: string;
  home: string;
  /** The name that the person has on this computer. */
  user: string;
  /** The application's own data folder. */
  data: string;
}

/**
 * Compared as a Mac's disk compares names: "K" may also be written as the sign for kelvin. Below "/.vol" it knows every
 * file by its number alone.
 */
const secretName = new RegExp(
  [
    "\\.(ssh|aws|azure|gnupg|netrc|npmrc|pypirc|kube|docker|pgpass|my\\.cnf|s3cfg|vault-token|kdbx|pfx|ovpn)",
    "keychains|id_(rsa|dsa|ecdsa|ed25519)|_history|cookies|credentials|login data|logins\\.json|key[34]\\.db",
    "gateway\\.token|gh/hosts\\.yml|rclone\\.conf|/\\.vol/|/environ(?![\\w.])",
    "access_tokens|auth\\.json|secrets?\\.(json|ya?ml|toml)",
    "\\.(env|envrc|pem|p12|boto|curlrc|wgetrc|htpasswd)(?![a-z\\d_])",
    // Where people tell their shell the keys of their programs.
    "(?<![^\\s/=:])\\.(z(profile|shrc|shenv|login|logout)|bash(rc|_profile|_login|_logout)|kshrc|profile)(?![\\w.-])",
    "fish/(config\\.fish|conf\\.d)|fish_variables",
  ].join("|"),
  "iu",
);

const escaped = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

const inside = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`);
};

/** A word of a command as the path that it may be, links followed. */
export const pathOf = (word: string, { folder }: Surroundings, disk: Disk): Promise<string> =>
  disk.real(pathFrom(folder, word));

/** The text speaks of keys, credentials or histories, however it is quoted. */
export const namesSecret = (text: string, around?: Pick<Surroundings, "data">): boolean => {
  const plain = text.replace(/['"\\]/g, "");
  return (
    secretName.test(plain) ||
    (around !== undefined && new RegExp(escaped(basename(around.data)), "iu").test(plain))
  );
};

const gitSettings = /(?:\.git\/(?:.+\/)?config(?:\.worktree)?|\/\.gitconfig|\/git\/config)$/i;
const keyWithin = /:\/\/(?!git@)[^\s/@]+@|(?:header|pass|password|token|secret)[ \t]*=/i;

/** Git's own settings are everybody's to read, unless an address there brings its key along. */
const hasKeyWithin = async (path: string, disk: Disk): Promise<boolean> =>
  gitSettings.test(path) && keyWithin.test(String(await disk.content(path)));

/** A Mac's disk shows its folders in a second place, too: the data folder goes by its name as well. */
export const isSecret = async (path: string, around: Surroundings, disk: Disk): Promise<boolean> =>
  namesSecret(path, around) || inside(await disk.real(around.data), path) || (await hasKeyWithin(path, disk));

const inRepository = /\/\.git(?:\/|$)/i;
/** Git's own files that hold nothing but what the repository does. */
const skippedThere = new Set(["objects", "refs", "logs", "hooks", "lfs"]);

/** Secrets lie somewhere below these folders, also behind links. */
export async function holdSecrets(
  roots: readonly string[],
  around: Surroundings,
  hidden: boolean,
  disk: Disk,
): Promise<boolean> {
  const data = await disk.real(around.data);
  const folders = new Set(roots);
  for (const folder of folders) {
    if (inside(folder, data)) return true;
    const own = inRepository.test(folder);
    for (const entry of await disk.entries(folder)) {
      const path = join(folder, entry.name);
      // What says which files to leave out is read in any case, and quoted when it makes no sense.
      if (entry.isSymbolicLink() && (await isSecret(await disk.real(path), around, disk))) return true;
      if (!hidden && entry.name.startsWith(".")) continue;
      if (entry.name === "node_modules" || (own && skippedThere.has(entry.name))) continue;
      if (namesSecret(entry.name, around) || (await hasKeyWithin(path, disk))) return true;
      if (entry.isDirectory()) folders.add(path);
      if (!entry.isSymbolicLink()) continue;
      const target = await disk.real(path);
      if (await disk.isFolder(target)) folders.add(target);
    }
  }
  return false;
}
