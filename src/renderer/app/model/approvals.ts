import type { Approval } from "../../../shared/records.ts";

/** The card can be allowed for the rest of a turn: it asks for nothing but a yes, and names no applications. */
export const turnable = ({ mustAsk, candidates, form, access }: Approval): boolean =>
  !(mustAsk || candidates || form || access);

/** Cards of one kind are allowed together. */
export const grantKind = ({ exec, category, app, command }: Approval): string =>
  exec ? "exec" : category === "screen" && app ? `screen|${app.toLowerCase()}` : command;

/** They run whatever their parameters say, or reach other computers. */
const runners = new Set(
  `at aws awk az bash bun bunx builtin caffeinate command crontab csh dash defaults deno docker doas ed emacs env eval exec
  expect fish gcloud gtimeout ksh launchctl lua nc nice node nohup npx open osascript parallel perl php python ruby scp
  screen script security sed sftp sh ssh source sudo swift tcsh time timeout tmux uvx vi vim watch xargs xcrun zsh`.split(
    /\s+/,
  ),
);

/** What takes away or runs something, though the same program mostly doesn't. */
const harsher = [
  /^\S+( \S+)? (publish|unpublish|push|deploy|exec|x|apply|delete|destroy|prune)\b/,
  /^(npm|pnpm|yarn) (i|in|ins\w*|isntall|ci|create|init|innit|dlx|link|ln|up|update|upgrade|config|set)\b/,
  /^(cargo|gem|go|pipx|uv) (tool )?(install|get|run)\b/,
  /^gh (alias|api|auth|extension|gist|gpg-key|repo|secret|ssh-key|variable)\b/,
  // What it fetches it may put anywhere, and what begins by itself later is asked by nobody.
  /^(curl|wget)\b.*(\s-\w*[oOKPX]|--(output|remote-name|config|directory|request))/s,
  /library\/launch/i,
  /^git .*(--output|--exec|--ext-diff|-pack|ext::)/s,
  /^find .* -(delete|exec|ok|f)/s,
  /^git (-C \S+ )*(--|-c|clean|config|filter|reflog|reset|restore|rm|stash|update-ref|branch -D|checkout (-f|--|\.))/,
  /^git (-C \S+ )*(bisect|daemon|difftool|hook|instaweb|mergetool|send-email|submodule foreach|checkout [^\s-]\S* [^-])/,
  /^git .*( -\w*[xO]|--(open|remote|template|force|discard))|^git (-C \S+ )*(clone\b.* -[uc]|(checkout|switch)\b.* -\w*f)/s,
  /^make .*(-f|--file|--makefile|--eval|SHELL=)/s,
  /^rsync .*\w:/s,
  /^(rsync|tar) .*(-I|-e|--rsh|--delete|--to-command|--use-compress|action)/s,
];

/**
 * What a yes to a command covers, too: others of the same program. Several in one line, or one that runs other programs,
 * stand for themselves alone, word for word.
 */
export function programOf(command: string): string {
  const line = command.trim();
  const [program = ""] = line.split(/[ \t]/);
  const plain = /^\w[\w.+-]*$/.test(program) && !/[;&|<>$`(){}\\\n\r]/.test(line);
  return plain &&
    !runners.has(program.replace(/[\d.]+$/, "")) &&
    !harsher.some((pattern) => pattern.test(line))
    ? program
    : line;
}

/** Without the cards whose time is over: nobody waits for an answer to them. */
export const stillOpen = (cards: readonly Approval[], now: number): readonly Approval[] =>
  cards.some(({ expiresAt }) => expiresAt <= now) ? cards.filter(({ expiresAt }) => expiresAt > now) : cards;

/** What the person types into a card's form is not lost with the call that asked for it. */
export const lateForm = (card: Approval, now: number): Approval => ({
  ...card,
  expiresAt: Math.min(card.expiresAt, now),
  lapsed: true,
});
