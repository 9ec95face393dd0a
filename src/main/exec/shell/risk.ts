import { commandsOf } from "./command-line.ts";
import { runsPrograms } from "./git.ts";
import { holdsSecrets, isFolder, isSecret, namesSecret, pathOf, type Surroundings } from "./secret.ts";

const readOnly = new Set(
  `ls pwd cat head tail wc grep rg find echo which file stat du df date sort uniq cut tr diff tree whoami uname
  sw_vers env printenv basename dirname realpath ps uptime hostname id cal jq less more md5 shasum`.split(
    /\s+/,
  ),
);

const gitReadOnly = new Set(
  "status log diff show rev-parse ls-files blame shortlog describe branch".split(" "),
);

const some = (pattern: RegExp) => (args: string[]) => args.some((arg) => pattern.test(arg));

/** When a reading command writes, runs or changes something after all. Long options may be cut short. */
const exceptions: Readonly<Record<string, (args: string[]) => boolean>> = {
  date: some(/^-[^-]*s|^--s|^[\d.]+$/),
  file: some(/^-[^-]*C|^--c/),
  find: some(/^-(delete|exec|ok|fprint|fls|files0)/),
  hostname: (args) => !args.every((arg) => /^-[sfdiI]$/.test(arg)),
  less: some(/^[-+]/),
  more: some(/^[-+]/),
  rg: some(/^--(pre(?!-glob)|hostname-bin)/),
  sort: some(/^-[^-]*[oT]|^--[cfot]/),
  tree: some(/^-[^-]*[oR]|^--o/),
  uniq: (args) => args.slice(0, -1).some((arg) => !/^-[^-]/.test(arg)),
  git: ([command = "", ...args]) =>
    !gitReadOnly.has(command) ||
    args.some((arg) => /^-c$|^--(out|ext|textc|show-si|no-i)|%G/.test(arg)) ||
    (command === "branch" &&
      !args.every((arg) =>
        /^(-[arv]+|--(list|all|remotes|verbose|show-current|(sort|format)=.*))$/.test(arg),
      )),
};

/** When a command prints what stands in all files of a folder. */
const deep: Readonly<Record<string, (args: string[]) => boolean>> = {
  grep: some(/^-[^-]*[rRd]|^--[rd]/),
  diff: () => true,
  rg: () => true,
  git: ([command]) => command === "diff",
};

/** rg leaves out what is hidden, unless it is told which files to take. */
const hiddenToo = some(/^-[^-]*[.ugt]|^--(hidden|i?glob|unres|no-ignore|type)/);

/** When a command prints the variables that programs are given: keys are often among them. */
const environment: Readonly<Record<string, (args: string[]) => boolean>> = {
  env: () => true,
  printenv: () => true,
  jq: some(/\benv\b/),
  ps: some(/^-\w*E|^[a-zA-Z]*[eE]/),
};

/** What the words of a command may be paths to, also where one stands at the end of an option. */
const pathsOf = (args: string[], around: Surroundings): string[] =>
  args.flatMap((arg) => {
    const value = /^(?:--[^=]+=|-\w)(.+)/.exec(arg)?.[1];
    return value === undefined ? [pathOf(arg, around)] : [pathOf(arg, around), pathOf(value, around)];
  });

function reachesSecrets([name = "", ...args]: string[], around: Surroundings): boolean {
  if (Object.hasOwn(environment, name) && environment[name]!(args)) return true;
  const paths = pathsOf(args, around);
  if (paths.some((path) => isSecret(path, around))) return true;
  if (!Object.hasOwn(deep, name) || !deep[name]!(args)) return false;
  const folders = paths.filter(isFolder);
  const here = folders.length === 0 && (name === "grep" || name === "rg");
  const roots = here ? [around.folder] : folders;
  return roots.some((root) => holdsSecrets(root, around, name !== "rg" || hiddenToo(args)));
}

const aboutSecrets = (command: string, around: Surroundings): boolean =>
  namesSecret(command, around) ||
  isSecret(pathOf(".", around), around) ||
  (commandsOf(command) ?? []).some((words) => reachesSecrets(words, around));

/** Some devices never end: what sorts them fills the disk. */
const readsDevice = (args: string[], around: Surroundings): boolean =>
  pathsOf(args, around).some((path) => /^\/dev\/(?!null$)/i.test(path));

const onlyReads = (command: string, around: Surroundings): boolean =>
  commandsOf(command)?.every(
    ([name = "", ...args]) =>
      (name === "git" ? !runsPrograms(around.folder) : readOnly.has(name)) &&
      !readsDevice(args, around) &&
      !(Object.hasOwn(exceptions, name) && exceptions[name]!(args)),
  ) ?? false;

const dangerous: readonly [RegExp, string][] = [
  [/\brm\b/, "会删除文件"],
  [/\bsudo\b/, "要管理员权限"],
  [/\bgit\s+push\b/, "会把代码推到别处"],
  [/(^|\s)>[^&]/, "会覆盖写文件"],
  [/\b(brew|npm|pnpm|yarn|pip3?)\s+(install|uninstall|remove|add)\b/, "会装卸软件"],
  // It looks on from the first of them alone, however many a line repeats.
  [/^(?=(.*?\b(?:curl|wget)\b))\1.*\s(-d|--data|-F|--upload-file|-T)(?!\w)/s, "会往外发数据"],
  [/\b(shutdown|reboot|kill|killall|launchctl)\b/, "会动系统或别的程序"],
];

/** Why a command needs the person's word; nothing when it only reads. */
export function shellRisk(command: string, around: Surroundings): string | undefined {
  if (aboutSecrets(command, around)) return "会读密钥、凭据或历史记录";
  const bare = command.replace(/['"\\]/g, "");
  const found = dangerous.find(([pattern]) => pattern.test(bare));
  if (found) return found[1];
  return onlyReads(command, around) ? undefined : "不在只读命令名单里";
}
