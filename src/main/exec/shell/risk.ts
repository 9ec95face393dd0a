import { resolve } from "node:path";
import { type Disk, type Look, Unseen } from "../look.ts";
import { type Command, commandsOf, lineOf } from "./command-line.ts";
import { repositoryAround, withoutBlobs, withoutIdle } from "./git.ts";
import type { Repository } from "./git-settings.ts";
import { reachesFurther } from "./jq.ts";
import { isPattern, resolved } from "./patterns.ts";
import { holdSecrets, isSecret, namesSecret, pathOf, type Surroundings } from "./secret.ts";

const readOnly = new Set(
  `ls pwd cat head tail wc grep rg find echo which file stat du df date sort uniq cut tr diff tree whoami uname
  sw_vers env printenv basename dirname realpath ps uptime hostname id cal jq less more md5 shasum
  mdfind mdls nl sed sips tar unzip`.split(/\s+/),
);

const gitReadOnly = new Set(
  `status log diff show rev-parse ls-files ls-tree blame shortlog describe branch merge-base reflog show-ref stash
  tag`.split(/\s+/),
);

/** Without such an option the name of a tag makes it. */
const listsTags = (args: string[]): boolean =>
  args.every((arg) => /^(-l|--list|-n\d*|--sort=.*|[^-].*)$/.test(arg)) &&
  (args.some((arg) => /^-(l|-list)$/.test(arg)) || args.every((arg) => arg.startsWith("-")));

const some = (pattern: RegExp) => (args: string[]) => args.some((arg) => pattern.test(arg));

/** A program that does much else only reads when it is given exactly such words. */
const butFor = (pattern: RegExp) => (args: string[]) => !pattern.test(args.join("\n"));

/** When a reading command writes, runs or changes something after all. Long options may be cut short. */
const exceptions: Readonly<Record<string, (args: string[]) => boolean>> = {
  date: some(/^-[^-]*s|^--s|^[\d.]+$/),
  file: some(/^-[^-]*[CmM]|^--(c|mag)/),
  // What an archive holds bears no name that would tell.
  grep: some(/^-[^-efABCmd]*[zZJ]|^--(bz|dec|lz|xz)/),
  find: some(/^-(delete|exec|ok|fprint|fls|files0)/),
  jq: reachesFurther,
  hostname: (args) => !args.every((arg) => /^-[sfdiI]$/.test(arg)),
  less: some(/^[-+]/),
  mdfind: some(/^-live/),
  mdls: some(/^-p/),
  more: some(/^[-+]/),
  rg: some(/^-[^-efgtABCm]*z|^--(pre(?!-glob)|hostname-bin|search-zip)/),
  // A few lines of a file.
  sed: butFor(/^-n\n\d+(,(\d+|\$))?p(\n[^-].*)*$/),
  sips: butFor(/^(-g\n\w+\n)+[^-].*(\n[^-].*)*$/),
  sort: some(/^-[^-]*[oT]|^--[cfot]/),
  // What an archive holds; before a colon may stand another computer's name.
  tar: butFor(/^-?t[vzjJ]*f\n[^-:\n][^:\n]*$/),
  tree: some(/^-[^-]*[oR]|^--o/),
  unzip: butFor(/^-l\n[^-].*$/),
  uniq: (args) => args.slice(0, -1).some((arg) => !/^-[^-]/.test(arg)),
  git: ([command = "", ...args]) =>
    !gitReadOnly.has(command) ||
    args.some((arg) => /^--(out|ext|textc|show-si|no-i|no-t|indexed|std|su.*=d)|%(G|\(\*?raw)/.test(arg)) ||
    (command === "stash" && args[0] !== "list") ||
    (command === "reflog" && !/^(-.*|show|)$/.test(args[0] ?? "")) ||
    (command === "tag" && !listsTags(args)) ||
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
  jq: some(/\benv\b/i),
  ps: some(/^-\w*E|^-(?=\w*x)\w*e|^[a-zA-Z]*[eE]|environ/),
};

/** What a word may bring along: an option behind "=", or behind any of its letters, a version of git's behind ":". */
function valuesOf(word: string): string[] {
  const [, long, letters = ""] = /^(?:(?:--[^=]+=|[^-:][^:]*:)(.+)|-(\w+))/s.exec(word) ?? [];
  if (long !== undefined) return [long];
  return [...letters].map((_, at) => word.slice(at + 2)).filter(Boolean);
}

/** What the words of a command may be paths to, also where one stands at the end of an option. */
async function pathsOf(args: string[], around: Surroundings, disk: Disk): Promise<string[]> {
  const paths: string[] = [];
  for (const arg of args)
    for (const word of [arg, ...valuesOf(arg)]) paths.push(await pathOf(word, around, disk));
  return paths;
}

/** Options that take no value: what follows any other one may be that, and no file or folder. */
const alone: Readonly<Record<string, RegExp>> = {
  grep: /^-([abcEFGhHiIlLnoPqrRsvwxz]+|-(colou?r|count|ignore-case|line-number|recursive|.*=.*))$/s,
  rg: /^-([acFHiIlLnNopPqsSuUvwxz.]+|-(count|hidden|ignore-case|line-number|no-ignore|.*=.*))$/s,
};

/** A search that names no file or folder for certain looks through the one that it runs in. */
function looksHere(name: string, args: string[]): boolean {
  const isOption = (word = "") => /^-./.test(word);
  const free = args.filter((_, at) => !isOption(args[at - 1]) || alone[name]!.test(args[at - 1]!));
  const patterns = free.some((word) => /^-\w*e$/.test(word)) ? 0 : 1;
  return free.filter((word) => !isOption(word)).length <= patterns;
}

/** What a command names and reaches on the disk. */
interface Reached {
  words: string[];
  paths: string[];
}

async function namesAnySecret({ words, paths }: Reached, around: Surroundings, disk: Disk): Promise<boolean> {
  const [name = "", ...args] = words;
  if (Object.hasOwn(environment, name) && environment[name]!(args)) return true;
  for (const path of paths) if (await isSecret(path, around, disk)) return true;
  return false;
}

async function findsSecrets({ words, paths }: Reached, around: Surroundings, disk: Disk): Promise<boolean> {
  const [name = "", ...args] = words;
  if (!Object.hasOwn(deep, name) || !deep[name]!(args)) return false;
  const folders: string[] = [];
  for (const path of new Set(paths)) if (await disk.isFolder(path)) folders.push(path);
  const here = Object.hasOwn(alone, name) && looksHere(name, args);
  const roots = here ? [await pathOf(".", around, disk), ...folders] : folders;
  return holdSecrets(roots, around, name !== "rg" || hiddenToo(args), disk);
}

/** Some devices never end: what sorts them fills the disk. */
const isDevice = (path: string): boolean => /^\/dev\/(?!null$)/i.test(path);

const onlyReads = ({ words: [name = "", ...args], paths }: Reached): boolean =>
  (name === "git" || readOnly.has(name)) &&
  !paths.some(isDevice) &&
  !(Object.hasOwn(exceptions, name) && exceptions[name]!(args));

const dangerous: readonly [RegExp, string][] = [
  [/\brm\b/, "会删除文件"],
  [/\bsudo\b/, "要管理员权限"],
  [/\bgit\s+push\b/, "会把代码推到别处"],
  [/(^|\s)>[^&]/, "会覆盖写文件"],
  [/\b(brew|npm|pnpm|yarn|pip3?)\s+(install|i|uninstall|remove|add|dlx)\b/, "会装卸软件"],
  // It looks on from the first of them alone, however many a line repeats.
  [
    /^(?=(.*?\b(?:curl|wget)\b))\1.*\s(-[fgikLNsSv]*[dFT]|--(data|form|json|upload-file|(post|body)-(data|file)))(?!\w)/s,
    "会往外发数据",
  ],
  [/\b(shutdown|reboot|kill|killall|launchctl)\b/, "会动系统或别的程序"],
];

const secrets = "会读密钥、凭据或历史记录";
const unlisted = "不在只读命令名单里";

/** What a command does, by its words alone, that is never done unasked. */
const dangerOf = (command: string): string | undefined => {
  const bare = command.replace(/['"\\]/g, "");
  return dangerous.find(([pattern]) => pattern.test(bare))?.[1];
};

/** A longer one is too slow to judge. */
const longest = 30_000;

/** The words of a command, wherever it runs, speak of something that an answer to another one can't cover. */
export const isRisky = (command: string): boolean =>
  command.length > longest || namesSecret(command) || dangerOf(command) !== undefined;

/** A line that only reads, as it was judged, word for word; where it runs, and what git reads there. */
export interface Plain {
  plain: string;
  folder: string;
  repository?: Repository;
}

/** Why a command needs the person's word, unless it only reads. */
type Judged = { reason: string } | Plain;

/** What a line runs after it has first gone into other folders, and in which. Nothing where shells could read it otherwise. */
async function entered(
  line: string,
  { folder, home, user }: Surroundings,
  disk: Disk,
): Promise<{ commands: Command[] | null; folder: string }> {
  let here = folder;
  for (let gone = 0; ; gone++) {
    const commands = commandsOf(line, { HOME: home, PWD: here, USER: user })?.slice(gone) ?? null;
    const [{ words, complaints, next } = { words: [], complaints: [], next: "" }] = commands ?? [];
    const [name, target = ""] = words;
    const enters = name === "cd" && words.length === 2 && complaints.length === 0 && /^(&&|;|)$/.test(next);
    if (!enters || !/^[^-]/.test(target) || isPattern(target)) return { commands, folder: here };
    const there = resolve(here, target);
    if (!(await disk.isFolder(there))) return { commands, folder: here };
    here = there;
  }
}

export async function judge(command: string, from: Surroundings, look: Look): Promise<Judged> {
  if (namesSecret(command, from)) return { reason: secrets };
  const danger = dangerOf(command);
  const see = async (disk: Disk): Promise<Judged> => {
    const { commands: written, folder } = await entered(command, from, disk);
    const around = { ...from, folder };
    if (await isSecret(await pathOf(".", around, disk), around, disk)) return { reason: secrets };
    const commands = written && (await resolved(written.map(withoutIdle), folder, disk));
    const reached: Reached[] = [];
    for (const { words } of commands ?? [])
      reached.push({ words, paths: await pathsOf(words.slice(1), around, disk) });
    for (const one of reached) if (await namesAnySecret(one, around, disk)) return { reason: secrets };
    if (danger) return { reason: danger };
    if (!commands || !reached.every(onlyReads)) return { reason: unlisted };
    for (const one of reached) if (await findsSecrets(one, around, disk)) return { reason: secrets };
    const asksGit = reached.some(({ words }) => words[0] === "git");
    const repository = asksGit ? await repositoryAround(folder, disk) : undefined;
    if (repository === null) return { reason: unlisted };
    const plain: Command[] = [];
    for (const command of commands) {
      const words = await withoutBlobs(command.words, folder, disk);
      if (!words) return { reason: secrets };
      plain.push({ ...command, words });
    }
    return { plain: lineOf(plain), folder, repository };
  };
  return look(see).catch((error: Error) => ({
    reason: danger ?? (error instanceof Unseen ? error.message : unlisted),
  }));
}
