import type { Approval } from "../../../shared/records.ts";

// What a yes for the rest of a turn covers of what follows.

/** They run whatever their parameters say, or reach other computers. */
const runners = new Set(
  `arch at automator aws awk az bash bun bunx builtin busybox caffeinate command crontab csh dash defaults deno docker
  doas ed elixir emacs env eval exec expect fish flock gcloud gdb gnuplot groovy helm installer ipython java julia ksh
  kubectl launchctl lldb lua mail mawk mongosh msmtp mutt mysql nawk nc ncat netcat nice node nodemon nohup npx octave
  open osascript parallel perl php pm2 psql pwsh python R rclone redis-cli Rscript ruby scp screen script security sed
  sendmail setsid sftp sh shortcuts socat source sqlite ssh stdbuf strace sudo swift tclsh tcsh telnet terraform time
  timeout tmux ts-node tsx uvx vi vim watch xargs xcrun zsh`.split(/\s+/),
);

/** What takes away or runs something, though the same program mostly doesn't; in the words of a line as `flat` has them. */
const harsher = [
  /^(?!(fd|grep|mdfind|rg) )\S+( \S+)? (publish|unpublish|push|deploy|exec|x|apply|delete|destroy|prune|send)\b/,
  /^(npm|pnpm|yarn) (i|in|ins\w*|isntall|ci|create|init|innit|dlx|link|ln|up|update|upgrade|config|set)\b/,
  /^(cargo|gem|go|pipx|uv) (-C \S+ )?(tool )?(install|get|run)\b/,
  /^gh (alias|api|auth|extension|gist|gpg-key|repo|secret|ssh-key|variable)\b/,
  /^(dd|shred|srm|trash|truncate|unlink)\b/,
  // It fetches and prints what an address says. Its other options write anywhere, or send files along.
  /^(curl|wget)\b(?!( (-[#46fgiIkLNqsSv]+|--(compressed|fail|head|location|show-error|silent)|(-m|--(connect-timeout|max-time)) \d+|-[AH] [^\s@]+|(https?:\/\/|localhost|127\.)\S+))*$)/,
  /^wget .*-\w*i/,
  // What begins by itself later is asked by nobody.
  /library\/launch|^(?!git ).*[\s/]\.git([\s/]|$)/i,
  /^(cp|ditto|ln|mv|rsync) .*[\s/]\.g[^\s/]*[*?[]/i,
  /^git\b.* (-\w*[xO]|--(delete|discard|exec|ext-diff|force|open|output|remote|template|\S*-pack)|ext::)/,
  /^g?find\b.* -(delete|exec|ok|f)/,
  /^(fd\b.* (-\w*x|--exec)|rg .*--(pre|hostname)|unzip .*-\w*[o:]|zip .*-\w*[dmT])/i,
  /^pandoc\b.* (-\w*[FLd]|\S*\.lua|--pdf(-engine-|\S*[ =]\S*\/))/,
  /^cmake\b.* -[CEP]/,
  /^(clang|gcc|swiftc)\b.* (-wrapper|-?-specs|-B|-f(pass-)?plugin|-load|--ld-path|@)/,
  /^less\b.* (\+|-\w*o|--log)/i,
  /^(sort\b.* -\w*[oT]|mdls\b.* -p|tree\b.* (-\w*[oR]|--o))/,
  /^uniq( -\S+| \d+)* [^-]\S* ./,
  /^git (-C \S+ )*(branch\b.* -\w*[CDfM]|tag\b.* -\w*[df]|switch\b.* -\w*C|(fetch|pull)\b.*:)/,
  // A name alone may be a file's, whose changes would be gone.
  /^git (-C \S+ )*checkout (?!(-|-b .*|dev|develop|main|master)$)/,
  /^git (-C \S+ )*(--|-c|clean|config|filter|reflog|reset|restore|rm|stash|update-ref|branch -D|checkout (-f|--|\.))/,
  /^git (-C \S+ )*(bisect|daemon|difftool|hook|instaweb|mergetool|send-email|submodule (foreach|deinit|.* -\w*f)|checkout [^\s-]\S* [^-])/,
  /^git (-C \S+ )*(clone\b.* -[uc]|(checkout|switch)\b.* -\w*f)/,
  /^make .*(-f|--file|--makefile|--eval|SHELL=)/,
  /^ffmpeg .*:\/\//,
  // Another computer's name stands before a colon.
  /^rsync\b.*(:| --(daemon|del|remove))/,
  // What it unpacks would land wherever the archive says.
  /^tar( -?\w*[FIP]|.* -\w*[FIP]|.*:)/,
  /^tar\b.* --(?!(bzip2|create|directory|exclude|extract|file|gzip|list|strip-components|verbose|xz|zstd)\b)/,
  /\s--?(exec|eval|toolexec|vettool)\b/,
];

/** The like among long options that may be cut short. */
const harsherOptions: Readonly<Record<string, readonly string[]>> = {
  git: "delete discard-changes exec force open-files-in-pager output remote template upload-pack".split(" "),
  pandoc: ["defaults", "filter", "lua-filter"],
  sort: ["compress-program", "output"],
};

/** All their words are files and folders. */
const movers = new Set("chmod cp ditto gunzip gzip ln mkdir mv rmdir rsync tar touch unzip zip".split(" "));

/** They do what a project says of each of their words. */
const makers = new Set("cargo gmake gradle just make mvn ninja npm pnpm rake task yarn".split(" "));

/** Their options say how they show, check or convert something, and not what they do with it. */
const steady = new Set(
  `biome black cat clang cmake convert curl df diff dotnet du eslint fd ffmpeg ffprobe file find flutter gcc gh go
  grep head jest jq less ls lsof magick md5 mdfind mdls mypy pandoc pdftotext prettier ps pytest qlmanage rg ruff
  screencapture shasum sort stat swift swiftc tail tesseract textutil tree tsc uniq vitest wc wget whisper xcodebuild`.split(
    /\s+/,
  ),
);

/** What they do stands in their first words, whatever options stand before those. */
const branching = new Set(["dotnet", "flutter", "gh", "go"]);

/** Whose project it is for, wherever in the line that stands. */
const ofRepository = /^(-R|--repo(=|$))/;

/** What git does with a project day by day. What else it can do is as far from these as another program. */
const gitDaily = new Set(
  `add blame branch cat-file checkout cherry-pick commit describe diff fetch grep init log ls-files ls-tree merge merge-base
  pull rebase rev-list rev-parse revert shortlog show status submodule switch tag`.split(/\s+/),
);

/** What people mean by these words changes nothing but what was built before. */
const everyday =
  /^(all|build|check|clean|compile|dev|diff|docs?|fmt|format|lint|list|log|ls|run|show|start|status|tests?|type-?check|types|view)([:_-](all|ci|dev|e2e|fix|fast|integration|types|unit|watch))?$/;

/** Those of them that change nothing at all, and what stands for them where others than a project's own tools say so. */
const looking = /^(diff|docs?|list|log|ls|show|status|view)$/;
const looks = "（只看）";

const isWord = (word = ""): boolean => /^[a-z][\w:-]*$/i.test(word);

/** Their names, in whatever order they are given. */
const optionsOf = (words: readonly string[]): string[] =>
  [
    ...new Set(words.filter((word) => /^-./.test(word)).map((word) => word.replace(/\d+$|(?<==).*/s, ""))),
  ].sort();

/** What a command is asked to do beyond what everybody asks of its program each day. */
function asked(program: string, words: readonly string[]): string[] {
  if (program === "tar") return words.slice(0, 1).map((mode) => /[cruxt]/.exec(mode)?.[0] ?? mode);
  if (program === "unzip") return words.filter((word) => /^-\w*[lptvzZ]/.test(word)).slice(0, 1);
  if (movers.has(program)) return [];
  if (program === "git") {
    const first = words.findIndex((word, at) => word !== "-C" && words[at - 1] !== "-C");
    return gitDaily.has(words[first] ?? "") ? [] : words.slice(Math.max(first, 0));
  }
  if (program === "gh" && words.some((word) => ofRepository.test(word)))
    return asked(
      program,
      words.filter((word, at) => !ofRepository.test(word) && !/^(-R|--repo)$/.test(words[at - 1] ?? "")),
    );
  const rest = words.findIndex((word) => !isWord(word));
  // Behind an option it can't be told which word is its value, and which says what to do.
  const late = rest === 0 && (branching.has(program) || !steady.has(program));
  const named =
    makers.has(program) || late
      ? words.slice(0, words.includes("--") ? words.indexOf("--") : undefined)
      : words.slice(0, rest < 0 ? undefined : rest);
  const options =
    makers.has(program) || (steady.has(program) && !words.includes("-y")) ? [] : optionsOf(words);
  const onlyLooks =
    !makers.has(program) &&
    (program === "gh" || !steady.has(program)) &&
    looking.test(named.find((word) => everyday.test(word)) ?? "");
  return [
    ...named.filter((word) => (isWord(word) && !everyday.test(word)) || /^\w+=(?!\d*$)/.test(word)),
    ...options,
    ...(onlyLooks ? [looks] : []),
  ];
}

/** The words of a line without their quotes. */
const wordsOf = (line: string): string[] =>
  (line.match(/(?:"[^"]*"|'[^']*'|[^\s"'])+/g) ?? []).map((word) => word.replace(/["']/g, ""));

/** However the words were quoted and spaced: one space between two of them, and none within. */
const flat = (words: readonly string[]): string =>
  words.map((word) => word.replace(/\s/g, "·") || "·").join(" ");

function isHarsher(program: string, words: readonly string[]): boolean {
  const line = flat([program, ...words]);
  const options = words.flatMap((word) => /^--(\w[^=]*)/.exec(word)?.[1] ?? []);
  const names = Object.hasOwn(harsherOptions, program) ? harsherOptions[program]! : [];
  return (
    harsher.some((pattern) => pattern.test(line)) ||
    options.some((option) => names.some((name) => name.startsWith(option)))
  );
}

/** Beside a Mac's own programs people have others of the same name with a "g" before it. */
const isRunner = (program = ""): boolean => {
  const name = program.replace(/[\d.]+$/, "");
  return runners.has(name) || runners.has(name.replace(/^g/, ""));
};

/** A project's surroundings, in which any program runs. */
const runsAnother = (program: string, [first, ...words]: readonly string[]): boolean =>
  first === "run" &&
  !steady.has(program) &&
  !makers.has(program) &&
  (words.some(isRunner) || /[/.]/.test(words[0] ?? ""));

/** The program that a line does nothing with but have it tell of itself. */
const toldOf = (line: string): string | undefined =>
  /^(?:(\S+) --(?:help|version)|(make|npm|pnpm|yarn) -[hv]|(npm|pnpm|yarn) (?:list|ls|outdated|view|why)(?: [\w@/.:=-]+)*)$/
    .exec(line.trim())
    ?.slice(1)
    .find(Boolean);

/**
 * The kind of a command: others of the same program that do the like. Several in one line, or one that runs other programs,
 * stand for themselves alone, word for word.
 */
export function commandKind(command: string): string {
  const line = command.trim();
  const [program = "", ...words] = wordsOf(line);
  const plain = /^\w[\w.+-]*(\s|$)/.test(line) && !/[;&|<>$`(){}\\\n\r]/.test(line);
  return plain &&
    !isRunner(program) &&
    !runsAnother(program, words) &&
    !toldOf(line) &&
    !isHarsher(program, words)
    ? [program, ...asked(program, words)].join(" ").replace(` ${looks}`, looks)
    : line;
}

/** The next command is of the same kind as the first, or only looks at what that works with. */
function isAlike(first: string, next: string): boolean {
  const [kind, wanted] = [commandKind(first), commandKind(next)];
  const told = toldOf(next);
  return wanted === kind || wanted === kind + looks || (told !== undefined && told === wordsOf(first)[0]);
}

/** Too much lies in them: who has seen one thing there hasn't seen the others. */
const wide = /^(\/(?!tmp$)[^/]*|\/(Users|home)\/[^/]+(\/(Library|\.[^/]*))?)$/;

/** The folder of a command whose card doesn't name it. */
const unnamed = "/home/?/?";

function pathIn(folder: string, word: string): string {
  const [home = "/home/?"] = /^\/(?:root|(?:Users|home)\/[^/]+)/.exec(folder) ?? [];
  const steps: string[] = [];
  // A pattern that begins with a dot may mean the folder above, too.
  for (const step of (/^\//.test(word)
    ? word
    : word.replace(/^~|^/, (sign) => (sign ? home : `${folder}/`))
  ).split("/"))
    if (/^\.[.*?[]/.test(step)) steps.pop();
    else if (step && step !== ".") steps.push(step);
  return `/${steps.join("/")}`;
}

/** Where a command runs, and what it names that may lie elsewhere. */
function reached({ code = "", detail = "" }: Approval): { folder: string; paths: string[] } {
  const folder = pathIn("", detail.replace(/^在 /, "") || unnamed);
  const [program = "", ...words] = wordsOf(code);
  const places = words
    .filter((word) => !/^\w+:\/\//.test(word))
    .map((word) => word.replace(/^-\w*(?=[/~.])|^[^/~ ]*=|^\w+:(?=[/~])/, ""))
    .filter((word) => movers.has(program) || /^[/~]|(^|\/)\.[.*?[]/.test(word));
  return { folder, paths: places.map((word) => pathIn(folder, word) + (word.endsWith("/") ? "/" : "")) };
}

/** The folder in which something was seen to be done; the thing itself where that would be too wide. */
function placeOf(path: string): string {
  const above = path.replace(/\/[^/]*$/, "") || "/";
  return wide.test(above) ? path.replace(/(.)\/$/, "$1") : above;
}

const lies = (path: string, place: string): boolean =>
  path === place || (!wide.test(place) && `${path}/`.startsWith(`${place}/`));

const kindOf = ({ exec, category, app, command }: Approval): string =>
  exec ? "exec" : category === "screen" && app ? `screen|${app.toLowerCase()}` : command;

/** Whom something is for, as far as its card says so. */
const addressees = ({ title, detail = "", code = "" }: Approval): string[] =>
  [
    ...`${title}\n${detail}\n${code}`.matchAll(
      /"(?:to|b?cc|(?:channel|chat|recipient|user)\w*)"\s*:\s*"([^"]*)"|[\w.+-]+@[\w.-]+\w/gi,
    ),
  ].map(([whole, named]) => (named ?? whole).toLowerCase());

/** Who allowed the one for this turn has seen enough to let the other pass. */
export function covers(seen: Approval, next: Approval): boolean {
  if (seen.sessionKey !== next.sessionKey || kindOf(seen) !== kindOf(next)) return false;
  if (!seen.exec) {
    // What these name goes out to nobody.
    if (seen.category === "screen" || seen.category === "shell") return true;
    const known = addressees(seen);
    return addressees(next).every((one) => known.includes(one));
  }
  if (!isAlike(seen.code ?? seen.id, next.code ?? next.id)) return false;
  const [before, now] = [reached(seen), reached(next)];
  const places = [before.folder, ...before.paths.map(placeOf)];
  return (
    lies(now.folder, before.folder) && now.paths.every((path) => places.some((place) => lies(path, place)))
  );
}
