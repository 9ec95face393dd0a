import type { Approval } from "../../../shared/records.ts";

// What a yes for the rest of a turn covers of what follows.

const parts = {
  NAME: /[^\s:-][^\s:]*/,
  // What lies hidden, or where a Mac looks for it, may begin by itself later.
  FILE: /(?!(\S*\/)?(\.[^\s/.]|Launch))[^\s:-][^\s:]*/,
  // What people mean by these words changes nothing but what was built before.
  STEP: /(all|build|check|clippy|compile|fmt|format|lint|tests?|type-?check|types|vet)([:_-](all|ci|e2e|fix|types|unit))?/,
};

const linesOf = (...lines: readonly RegExp[]) =>
  lines.map(
    ({ source }) =>
      new RegExp(
        `^(${source.replace(/NAME|FILE|STEP/g, (part) => parts[part as keyof typeof parts].source)})$`,
      ),
  );

/**
 * What people have done day by day. Who has seen one such line of a program lets its others pass; any other line stands for
 * itself alone, word for word. What is called "same" has to be the same.
 */
const withProjects = linesOf(
  /git add( -A| -u| NAME)+/,
  /git commit( -[aq]| -a?m \S+| NAME)*/,
  /git (fetch|pull)( --ff-only| --prune| --rebase| NAME)*/,
  // A name alone may be a file's, whose changes would be gone.
  /git checkout (-|dev|develop|main|master|-b NAME)/,
  /git switch( -c)? (-|NAME)/,
  /git (cherry-pick|merge|rebase|revert|tag) NAME/,
  /git (init|branch( -[arv]+)*)/,
  /git (blame|diff|log|ls-files|show|status)( -\w+| --(all|cached|name-only|oneline|short|staged|stat)| NAME)*/,
  /(?<looks>gh)( -R NAME)? (issue|pr|release|run|workflow)( -R NAME)? (checks|diff|list|status|view)( NAME)*/,
  /(npm|pnpm|yarn)( run)? STEP( --)?( --fix| -t \S+| NAME)*/,
  /(cargo|go|swift) STEP( --filter| --release| -run| -v| NAME)*/,
  /(gradle|just|make|mvn|rake|task)( -j\d*| STEP)*/,
  /xcodebuild( -scheme NAME| -destination \S+| build| test)*/,
  /(biome|eslint|jest|mypy|prettier|pytest|ruff|tsc|vitest)( --fix| --noEmit| --write| -[qvx]+| -k \S+| [^\s@-]\S*)*/,
  // An address may hold what another server is not to know.
  /curl( -[fIiLsSv]+)* (https?:\/\/)?(?<same>\w[\w.-]*(:\d+)?)([/?#]\S*)?/,
);

/** The like where every word may be a file or a folder. */
const withFiles = linesOf(
  /(cp|mkdir|mv|rmdir|touch)( -[anprRv]+| FILE)+/,
  /tar -?(?<same>[ctx])[vzjJf]+( --exclude=\S+| -C FILE| FILE)+/,
  /unzip( -[nq]+)? FILE( -d FILE)?/,
  /zip( -[qry]+)?( FILE)+/,
  /(cat|cut|diff|du|grep|head|ls|nl|shasum|stat|tail|wc)( \S+)*/,
  /find( -(i?name|m?time|maxdepth|size|type) \S+| NAME)*/,
  /rg( -\w+| NAME)*/,
  /(exiftool|ffprobe)( FILE)+/,
  /ffmpeg( -(ss|to?) [\d:.]+| -vf scale=[\w:-]+| -c copy| -[av]n| -i FILE| FILE)+/,
  /pandoc( -o FILE| -[ft] [\w+-]+| -s| --toc| FILE)+/,
  /pdftotext( -layout)? FILE -/,
  /sips( -Z \d+| -s format \w+| FILE)+ --out FILE/,
  /textutil( -convert \w+| -stdout| FILE)+/,
);

/** The words of a line without their quotes. */
const wordsOf = (line: string): string[] =>
  (line.match(/(?:"[^"]*"|'[^']*'|[^\s"'])+/g) ?? []).map((word) => word.replace(/["']/g, ""));

interface Daily {
  kind: string;
  /** What it names that may lie elsewhere. */
  places: string[];
}

/** What a command is among those that people have done day by day, however its words were quoted and spaced. */
function dailyOf(command: string): Daily | undefined {
  if (/[;&|<>$`(){}\\\n\r]/.test(command)) return undefined;
  const words = wordsOf(command);
  const line = words.map((word) => word.replace(/\s/g, "·") || "·").join(" ");
  const plain = line.replace(/^git -C \S+/, "git");
  const pattern = [...withProjects, ...withFiles].find((pattern) => pattern.test(plain));
  if (!pattern) return undefined;
  const { same, looks } = pattern.exec(plain)?.groups ?? {};
  return {
    kind: `${words[0]}${same ? ` ${same}` : ""}${looks ? "（只看）" : ""}`,
    places: words
      .slice(1)
      .filter((word) => !/^\w+:\/\//.test(word))
      .map((word) => word.replace(/^-\w*(?=[/~.])|^[^/~ ]*=/, ""))
      .filter((word) => withFiles.includes(pattern) || /^[/~]|(^|\/)\.[.*?[]/.test(word)),
  };
}

/** What people call the commands of which one lets the others pass; nothing for one that stands for itself alone. */
export const commandKind = (command: string): string | undefined => dailyOf(command)?.kind;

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
  return `/${steps.join("/")}${/[^/]\/$/.test(word) ? "/" : ""}`;
}

const folderOf = ({ detail = "" }: Approval): string =>
  pathIn("", detail.replace(/^在 |\/$/g, "") || unnamed);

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
  const [before, now] = [folderOf(seen), folderOf(next)];
  if (seen.code === next.code && before === now) return true;
  const [first, other] = [dailyOf(seen.code ?? ""), dailyOf(next.code ?? "")];
  if (!first || first.kind !== other?.kind || !lies(now, before)) return false;
  const places = [before, ...first.places.map((word) => placeOf(pathIn(before, word)))];
  return other.places.every((word) => places.some((place) => lies(pathIn(now, word), place)));
}
