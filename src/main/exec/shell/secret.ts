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

/** What a file's name gets where there is one already: "密码 (1)", "密码 副本 2". */
const again = "( ?(\\(\\d+\\)|\\d|副本|拷贝|- ?copy|copy))*";

/**
 * Compared as a Mac's disk compares names: "K" may also be written as the sign for kelvin. Below "/.vol" it knows every
 * file by its number alone.
 */
const secretName = new RegExp(
  [
    "[._]netrc|\\.(authinfo|fetchmailrc|mbsyncrc|msmtprc|muttrc|offlineimaprc)",
    "\\.(ssh|aws|azure|gnupg|npmrc|pypirc|kube|docker|pgpass|my(login)?\\.cnf|s3cfg|vault-token|kdbx|pfx|ovpn)",
    "keychains|id_(rsa|dsa|ecdsa|ed25519)|cookies|credentials|login data|logins\\.json|key[34]\\.db",
    "_history|[^\\s/]\\.history|\\.(zhistory|histfile)|(zsh|bash)_sessions",
    "gateway\\.token|gh/hosts\\.yml|rclone\\.conf|/\\.vol/|/environ(?![\\w.])",
    "\\.m2/settings|\\.gradle/gradle\\.prop|(?<![^\\s/])age/keys\\.txt|\\.config/hub(?![\\w.-])|github-copilot|\\.vnc/passwd",
    // What browsers, and applications that are made like one, know of whoever is signed in.
    "(google[/-]chrome|chromium|microsoft[ -]edge|brave-browser|vivaldi|user data)/(default|profile \\d+)/|firefox/profiles/|\\.mozilla/",
    "(default|profile \\d+)/web data|/(local|session) storage(?![^/\\s])|\\.indexeddb\\.leveldb",
    // What a Mac keeps of letters, messages and notes, which have switches of their own.
    "library/(mail/v\\d|messages/(chat|attach)|safari/history)|group\\.com\\.apple\\.notes",
    `(?<![^\\s/])(我的|账号|帐号|所有|网站|常用)*(passwords?|密码)${again}\\.(txt|md|csv|rtf|docx?|xlsx?|numbers|pages)`,
    `(?<!忘记|找回|重置|修改|更改|设置|输入)(密码本?|助记词|(recovery|backup)[-_ ]codes?[\\w-]*)${again}\\.(txt|csv|rtf|docx?|xlsx?|numbers|pages)`,
    `(1password|bitwarden|lastpass)[\\w-]*export|client_secret[^/\\s]*${again}\\.json|nushell/history|\\.1pux`,
    "config/master\\.key|\\.subversion/auth|atuin/history",
    "(?<![^\\s/])wallet\\.dat|electrum/wallets|ethereum/keystore|solana/id\\.json",
    "access_tokens|auth\\.json|secrets?\\.(json|ya?ml|toml)",
    "\\.(env|envrc|dev\\.vars|pem|p8|p12|ppk|tfstate|boto|curlrc|wgetrc|htpasswd)(?![a-z\\d_])",
    // Where people tell their shell the keys of their programs.
    "(?<![^\\s/=:])\\.(z(profile|shrc|shenv)|bash(rc|_profile|_login))(?!\\w)",
    "(?<![^\\s/=:])\\.(zlogin|zlogout|bash_logout|kshrc|profile)(?![\\w.-])",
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

const ownNames = new Map<string, RegExp>();

/** The name of the application's data folder, as a Mac's disk compares names. */
function ownName(data: string): RegExp {
  const known = ownNames.get(data) ?? new RegExp(escaped(basename(data)), "iu");
  ownNames.set(data, known);
  return known;
}

/** The text speaks of keys, credentials or histories, however it is quoted. */
export const namesSecret = (text: string, around?: Pick<Surroundings, "data">): boolean => {
  const plain = text.replace(/['"\\]/g, "");
  return secretName.test(plain) || (around !== undefined && ownName(around.data).test(plain));
};

const gitSettings = /(?:\.git\/(?:.+\/)?config(?:\.worktree)?|\/\.gitconfig|\/git\/config)$/i;
const keyOfGit = /:\/\/(?!git@)[^\s/@]+@|(?:header|pass|password|token|secret)[ \t]*=/i;
const keyOfProgram = new RegExp(
  [
    '"key"\\s*:\\s*"[\\da-f]{32}',
    "-----BEGIN|AGE-SECRET|\\beyJ[\\w-]{10,}\\.eyJ|\\b(?:sk|hf|gh[oprsu]|glpat|xox[abprs])[-_][\\w-]{16}",
    "(?:token|secret|passwd|password|api[-_]?key|private[-_]?key)[\"']?[ \\t]*(?:[:=]|>|</key>\\s*<string>)[ \\t]*[\"']?[^\\s\"'{}[\\]$<,;]{6}",
    // In a database or a list of the system's own the names stand apart from what they name.
    "^(?:bplist|SQLite)[^]*(?:token|secret|passw|api[-_]?key)",
  ].join("|"),
  "i",
);

/** Where programs keep their settings, in whatever place a Mac's disk or a copy of it shows them; not the clouds' folders. */
function isSetting(path: string, home: string): boolean {
  const at = path.toLowerCase().indexOf(home.toLowerCase());
  return at >= 0 && /^\/(\.|library\/(?!mobile documents|cloudstorage))/i.test(path.slice(at + home.length));
}

/** What the keys of servers and of services are called, and much else. */
const maybeKey = /\.key$|(?:account|adminsdk|credential|key|-[\da-f]{12})[^/]*\.json$/i;

/** What is everybody's to read, unless it brings a key along. */
async function hasKeyWithin(path: string, { home }: Surroundings, disk: Disk): Promise<boolean> {
  if (gitSettings.test(path)) return keyOfGit.test(String(await disk.content(path)));
  if (maybeKey.test(path) && /^-----BEGIN|"service_account"/.test(await disk.beginning(path))) return true;
  if (!isSetting(path, await disk.real(home))) return false;
  return /(?:token|secret|key|history)s?$/i.test(path) || keyOfProgram.test(String(await disk.content(path)));
}

/** A Mac's disk shows its folders in a second place, too: the data folder goes by its name as well. */
export const isSecret = async (path: string, around: Surroundings, disk: Disk): Promise<boolean> =>
  namesSecret(path, around) ||
  inside(await disk.real(around.data), path) ||
  (await hasKeyWithin(path, around, disk));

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
      // Some names are a secret's only together with their folder's.
      const name = join(basename(folder), entry.name);
      if (namesSecret(name, around) || (await hasKeyWithin(path, around, disk))) return true;
      if (entry.isDirectory()) folders.add(path);
      if (!entry.isSymbolicLink()) continue;
      const target = await disk.real(path);
      if (await disk.isFolder(target)) folders.add(target);
    }
  }
  return false;
}
