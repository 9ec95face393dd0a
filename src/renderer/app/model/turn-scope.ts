import type { Approval } from "../../../shared/records.ts";

// What a yes for the rest of a turn covers of what follows.

/** They run whatever their parameters say, or reach other computers. */
const runners = new Set(
  `at automator aws awk az bash bun bunx builtin caffeinate command crontab csh dash defaults deno docker doas ed
  emacs env eval exec expect fish gcloud groovy helm ipython java julia ksh kubectl launchctl lua mail mawk
  mongosh msmtp mutt mysql nawk nc nice node nohup npx open osascript parallel perl php psql pwsh python redis-cli
  Rscript ruby scp screen script security sed sendmail sftp sh source sqlite ssh sudo swift tcsh terraform time
  timeout tmux ts-node tsx uvx vi vim watch xargs xcrun zsh`.split(/\s+/),
);

/** What takes away or runs something, though the same program mostly doesn't. */
const harsher = [
  /^\S+( \S+)? (publish|unpublish|push|deploy|exec|x|apply|delete|destroy|prune)\b/,
  /^(npm|pnpm|yarn) (i|in|ins\w*|isntall|ci|create|init|innit|dlx|link|ln|up|update|upgrade|config|set)\b/,
  /^(cargo|gem|go|pipx|uv) (tool )?(install|get|run)\b/,
  /^gh (alias|api|auth|extension|gist|gpg-key|repo|secret|ssh-key|variable)\b/,
  /^(dd|shred|srm|trash|truncate|unlink)\b/,
  // It fetches and prints what an address says. Its other options write anywhere, or send files along.
  /^(curl|wget)\b(?!( (-[#46fgiIkLNqsSv]+|--(compressed|fail|head|location|show-error|silent)|(-m|--(connect-timeout|max-time)) \d+|-[AH] ("[^"@]*"|'[^'@]*')|["']?(https?:\/\/|localhost|127\.)\S+))*$)/,
  /^wget .*-\w*i/,
  // What begins by itself later is asked by nobody.
  /library\/launch|^(?!git ).*[\s/]\.git([\s/]|$)/is,
  /^git .*(--output|--exec|--ext-diff|-pack|ext::)/s,
  /^g?find .* -(delete|exec|ok|f)/s,
  /^(fd .* (-x|--exec)|rg .*--pre|pandoc .*(-F|filter)|unzip .*-\w*[o:]|zip .*-\w*[dmT])/is,
  /^git (-C \S+ )*(branch\b.* -\w*[CfM]|tag\b.* -\w*[df]|switch\b.* -\w*C|(fetch|pull)\b.*:)/s,
  // A name alone may be a file's, whose changes would be gone.
  /^git (-C \S+ )*checkout (?!(-|-b .*|dev|develop|main|master)$)/s,
  /^git (-C \S+ )*(--|-c|clean|config|filter|reflog|reset|restore|rm|stash|update-ref|branch -D|checkout (-f|--|\.))/,
  /^git (-C \S+ )*(bisect|daemon|difftool|hook|instaweb|mergetool|send-email|submodule foreach|checkout [^\s-]\S* [^-])/,
  /^git .*( -\w*[xO]|--(open|remote|template|force|discard|delete))|^git (-C \S+ )*(clone\b.* -[uc]|(checkout|switch)\b.* -\w*f)/s,
  /^make .*(-f|--file|--makefile|--eval|SHELL=)/s,
  /^rsync .*\w:/s,
  /^ffmpeg .*:\/\//s,
  // They would land wherever the archive says.
  /^tar (-?\w*P|.* (-\w*P|--absolute))/s,
  /\s--?(exec|eval)\b/,
  /^(rsync|tar) .*(-I|-e|--rsh|--delete|--remove|--to-command|--use-compress|action)/s,
];

/** All their words are files and folders. */
const movers = new Set("chmod cp ditto gunzip gzip ln mkdir mv rmdir rsync tar touch unzip zip".split(" "));

/** They do what a project says of each of their words. */
const makers = new Set("cargo gmake gradle just make mvn ninja npm pnpm rake task yarn".split(" "));

/** Their options say how they show, check or convert something, and not what they do with it. */
const steady = new Set(
  `biome black cat clang cmake convert curl df diff dotnet du eslint ffmpeg ffprobe file find flutter gcc gh go
  grep head jest jq less ls lsof magick md5 mdfind mdls mypy pandoc pdftotext prettier ps pytest qlmanage rg ruff
  screencapture shasum sort stat swift swiftc tail tesseract textutil tsc uniq vitest wc wget whisper xcodebuild`.split(
    /\s+/,
  ),
);

/** What git does with a project day by day. What else it can do is as far from these as another program. */
const gitDaily = new Set(
  `add blame branch cat-file checkout cherry-pick commit describe diff fetch grep init log ls-files ls-tree merge merge-base
  pull rebase rev-list rev-parse revert shortlog show status submodule switch tag`.split(/\s+/),
);

/** What people mean by these words changes nothing but what was built before. */
const everyday =
  /^(all|build|check|clean|compile|dev|diff|docs?|fmt|format|lint|list|log|ls|run|show|start|status|tests?|type-?check|types|view)([:_-](all|ci|dev|e2e|fix|fast|integration|types|unit|watch))?$/;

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
  const rest = words.findIndex((word) => !isWord(word));
  const named = makers.has(program)
    ? words.slice(0, words.includes("--") ? words.indexOf("--") : undefined)
    : words.slice(0, rest < 0 ? undefined : rest);
  const options =
    makers.has(program) || (steady.has(program) && !words.includes("-y")) ? [] : optionsOf(words);
  return [
    ...named.filter((word) => (isWord(word) && !everyday.test(word)) || /^\w+=(?!\d*$)/.test(word)),
    ...options,
  ];
}

/** The words of a line without their quotes. */
const wordsOf = (line: string): string[] =>
  (line.match(/(?:"[^"]*"|'[^']*'|[^\s"'])+/g) ?? []).map((word) => word.replace(/["']/g, ""));

/**
 * The kind of a command: others of the same program that do the like. Several in one line, or one that runs other programs,
 * stand for themselves alone, word for word.
 */
export function commandKind(command: string): string {
  const line = command.trim();
  const [program = "", ...words] = wordsOf(line);
  const name = program.replace(/[\d.]+$/, "");
  const plain = /^\w[\w.+-]*(\s|$)/.test(line) && !/[;&|<>$`(){}\\\n\r]/.test(line);
  return plain &&
    // Beside a Mac's own programs people have others of the same name with a "g" before it.
    ![name, name.replace(/^g/, "")].some((one) => runners.has(one)) &&
    !harsher.some((pattern) => pattern.test(line))
    ? [program, ...asked(program, words)].join(" ")
    : line;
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

/** Who allowed the one for this turn has seen enough to let the other pass. */
export function covers(seen: Approval, next: Approval): boolean {
  if (seen.sessionKey !== next.sessionKey || kindOf(seen) !== kindOf(next)) return false;
  if (!seen.exec) return true;
  if (commandKind(seen.code ?? seen.id) !== commandKind(next.code ?? next.id)) return false;
  const [before, now] = [reached(seen), reached(next)];
  const places = [before.folder, ...before.paths.map(placeOf)];
  return (
    lies(now.folder, before.folder) && now.paths.every((path) => places.some((place) => lies(path, place)))
  );
}
