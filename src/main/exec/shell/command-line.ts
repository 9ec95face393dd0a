/** A command as the shell would run it. */
export interface Command {
  /** What its name and its parameters are, without quotes. A pattern's own characters stand as `any` and `one`. */
  words: string[];
  /** Where its complaints go, as the shell writes it. */
  complaints: string[];
  /** What leads to the next command; empty after the last. */
  next: string;
}

/** What a name may hold here in a pattern: anything, or one letter. No line that is read holds them itself. */
export const any = "\ue000";
export const one = "\ue001";

/** What the shell itself would act on, or what hides a part of the command from whoever reads it. */
const unfamiliar = /[^\P{C}\t]|[`\\]|\$\(/u;

const piece = new RegExp(
  [
    "([ \\t]+)",
    "(?<![^ \\t;|&])(2>(?:&1|/dev/null))(?![^ \\t;|&])",
    "(&&|\\|\\|?|;)",
    "'([^'<>]*)'",
    '"([^"<>]*)"',
    "([*?])",
    "(\\$\\w+|\\$\\{\\w+\\})",
    // Git's "stash@{0}" and "v1^{}" stand for themselves.
    "((?:@\\{[\\w.-]+\\}|\\^\\{\\w*\\}|[^\\p{Z}\\t'\"<>&|;*?[\\]#$(){}])+)",
  ].join("|"),
  "uy",
);

/** A longer line nobody can judge at a glance. */
const longest = 4000;

/** What a shell puts in place of these; it would put something there for any other, too. */
type Variables = Readonly<Record<"HOME" | "PWD" | "USER", string>>;

const variableOf = (name: string, variables: Variables): string | null => {
  const plain = name.replace(/\W/g, "");
  return Object.hasOwn(variables, plain) ? variables[plain as keyof Variables] || null : null;
};

/** A text between double quotes; null when it holds a variable that isn't known. */
function filledIn(text: string, variables: Variables): string | null {
  let known = true;
  const filled = text.replace(/\$(?:\w+|\{\w+\}|(?![ |)/,]|$))/g, (name) => {
    const value = variableOf(name, variables);
    known &&= value !== null;
    return value ?? "";
  });
  return known ? filled : null;
}

/** "~" alone or before a "/" is the home folder; before anything else it is somebody's, or more. */
const atHome = (text: string, after: string, { HOME }: Variables): string | null =>
  text.startsWith("~/") || (text === "~" && /^(?:[ \t;|&]|$)/.test(after)) ? HOME + text.slice(1) : null;

/**
 * The commands of a line of plain words, quotes, patterns, pipes and lists, as every shell would split it; null for a
 * line with anything else.
 */
export function commandsOf(line: string, variables: Variables): Command[] | null {
  if (line.length > longest || unfamiliar.test(line)) return null;
  const commands: Command[] = [];
  let command: Command = { words: [], complaints: [], next: "" };
  let word: string | undefined;
  for (let at = 0; at < line.length; at = piece.lastIndex) {
    piece.lastIndex = at;
    const found = piece.exec(line);
    if (!found) return null;
    const [, gap, complaints, end, quoted, text, pattern, variable, bare] = found;
    if (gap === undefined && complaints === undefined && end === undefined) {
      const after = line.slice(piece.lastIndex, piece.lastIndex + 1);
      const added: string | null =
        quoted ??
        (text !== undefined
          ? filledIn(text, variables)
          : pattern !== undefined
            ? pattern === "*"
              ? any
              : one
            : variable !== undefined
              ? variableOf(variable, variables)
              : word === undefined && bare!.startsWith("~")
                ? atHome(bare!, after, variables)
                : bare!);
      if (added === null) return null;
      word = (word ?? "") + added;
      continue;
    }
    if (word !== undefined) command.words.push(word);
    word = undefined;
    if (complaints !== undefined) command.complaints.push(complaints);
    if (end === undefined) continue;
    command.next = end;
    commands.push(command);
    command = { words: [], complaints: [], next: "" };
  }
  if (word !== undefined) command.words.push(word);
  if (command.words.length > 0 || command.complaints.length > 0) commands.push(command);
  else if (commands.at(-1)?.next !== ";") return null;
  return commands.every(({ words }) => words.length > 0) ? commands : null;
}

const quoted = (word: string): string => `'${word.replaceAll("'", `'\\''`)}'`;

/** The line that every shell reads as exactly these commands. */
export const lineOf = (commands: readonly Command[]): string =>
  commands
    .flatMap(({ words, complaints, next }) => [...words.map(quoted), ...complaints, next])
    .filter(Boolean)
    .join(" ");
