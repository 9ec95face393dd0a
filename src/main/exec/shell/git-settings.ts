import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";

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

/**
 * What git prints of its own accord in none of its versions: whoever wants to see such a file names it, and the person is
 * asked. By convention an example holds no key.
 */
const unprinted = [
  ...`*.env .env.* .envrc .dev.vars *.tfstate *.tfstate.* *.pem *.p8 *.p12 *.ppk *.pfx *.kdbx *.ovpn *.key *id_rsa
  *id_dsa *id_ecdsa *id_ed25519 id_*.bak ?netrc .authinfo .msmtprc .npmrc .pypirc .pgpass .my.cnf .mylogin.cnf .s3cfg
  .boto .curlrc .wgetrc .htpasswd .vault-token .git-credentials *_history .histfile credentials credentials.*
  *[-_]credentials *[-_]credentials.json *[-_]credentials.y*ml *[-_]credentials.csv cookies.* *[-_]cookies.txt
  *secret.json *secret.y*ml *secret.toml *secrets.json *secrets.y*ml *secrets.toml auth.json rclone.conf
  gateway.token passwords.* password.* 密码.* 密码本.* 助记词.* *密码.txt *密码.xlsx *recovery-codes.* logins.json
  key4.db wallet.dat *.1pux bitwarden_export* .aws/** .ssh/** .azure/** .gnupg/** .kube/** .docker/** .zprofile
  .zshrc .zshenv .bashrc .bash_profile .bash_login .profile config.fish conf.d/*.fish fish_variables
  client_secret*.json *adminsdk*.json service[-_]account*.json gh/hosts.yml .m2/settings.xml .gradle/gradle.properties`
    .split(/\s+/)
    .map((name) => `${name.includes("/") ? "**/" : ""}${name} diff=halvex-unprinted`),
  ...["example", "sample", "template"].flatMap((name) => [`.env.${name} !diff`, `${name}.env !diff`]),
].join("\n");

const withheld = "（可能有密钥，没有列出内容。要看就单独 cat 这个文件，会先问用户）";

/** Settings for git where nobody was asked. */
export function readingGit(): NodeJS.ProcessEnv {
  const settings = Object.entries({
    ...overruled,
    "diff.halvex-unprinted.textconv": `echo "${withheld}"; cksum <`,
    // The person may have a program of their own compare files, which git hands them as they are.
    "diff.halvex-unprinted.command": `told() { echo "$1${withheld}"; }; told`,
  });
  return {
    GIT_OPTIONAL_LOCKS: "0",
    // A repository may leave out what it fetches when it is asked for.
    GIT_ALLOW_PROTOCOL: "",
    GIT_CONFIG_COUNT: String(settings.length),
    ...Object.fromEntries(
      settings.flatMap(([key, value], index) => [
        [`GIT_CONFIG_KEY_${index}`, key],
        [`GIT_CONFIG_VALUE_${index}`, value],
      ]),
    ),
  };
}

/** What a command of git reads of a repository. */
export interface Repository {
  /** The folder with what all folders of the repository share. */
  shared: string;
  /** What that folder says of how to treat files. */
  attributes: string;
}

const read = "HEAD config info/exclude logs objects packed-refs refs reftable shallow worktrees".split(" ");

/**
 * Makes a folder that stands in for the one that a repository shares. What is said there of files outranks whatever the
 * project says of them: none of its files brings back what is `unprinted`.
 */
export function standInFor({ shared, attributes }: Repository, folder: string): void {
  mkdirSync(join(folder, "info"), { recursive: true, mode: 0o700 });
  for (const name of read) symlinkSync(join(shared, name), join(folder, name));
  writeFileSync(join(folder, "info/attributes"), `${attributes}\n${unprinted}\n`);
}

/** What git itself writes into a repository, and people say there of themselves. Anything else may run or read more. */
const harmless = new Set([
  ...`repositoryformatversion filemode bare logallrefupdates ignorecase precomposeunicode symlinks hidedotfiles
  sharedrepository autocrlf eol safecrlf quotepath longpaths sparsecheckout sparsecheckoutcone`
    .split(/\s+/)
    .map((name) => `core.${name}`),
  ..."url pushurl fetch push mirror prune tagopt promisor partialclonefilter"
    .split(" ")
    .map((name) => `remote.${name}`),
  "remote.gh-resolved",
  "extensions.partialclone",
  "extensions.worktreeconfig",
  "lfs.repositoryformatversion",
]);
/** Not every git hands on what overrules a repository's settings to the repositories within it. */
const harmlessOutside = new Set([...harmless, ...Object.keys(overruled).map((key) => key.toLowerCase())]);
const harmlessSections = new Set(
  "alias branch color commit gitflow gui init pull push rebase submodule user".split(" "),
);

const sectionHead = /^\[([\w-]+)(?: +"[^"\\]*")?\]/;
const setting = /^([a-z][a-z\d-]*)(?: *=([^\\]*))?$/i;

/** No repository has that much to say. */
const mostSettings = 1_000_000;

/** Whether a repository's settings hold only what is harmless. The files that they speak of have to be those around them. */
export function areHarmless(
  settings: string,
  within: boolean,
  isOwnFolder: (path: string) => boolean,
): boolean {
  if (settings.length > mostSettings) return false;
  const known = within ? harmless : harmlessOutside;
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
    return harmlessSections.has(section) || known.has(key);
  });
}
