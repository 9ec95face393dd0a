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
/** Not every git hands on what overrules a repository's settings to the repositories within it. */
const harmlessOutside = new Set([...harmless, ...Object.keys(overruled).map((key) => key.toLowerCase())]);
const harmlessSections = new Set(["branch", "submodule", "user", "pull", "push"]);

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
