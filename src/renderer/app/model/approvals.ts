import type { Approval } from "../../../shared/records.ts";

/** The card can be allowed for the rest of a turn: it asks for nothing but a yes, and names no applications. */
export const turnable = ({ mustAsk, candidates, form, access }: Approval): boolean =>
  !(mustAsk || candidates || form || access);

/** Cards of one kind are allowed together. */
export const grantKind = ({ exec, category, app, command }: Approval): string =>
  exec ? "exec" : category === "screen" && app ? `screen|${app.toLowerCase()}` : command;

/** They run whatever their parameters say, or reach other computers. */
const runners = new Set(
  `awk bash bun bunx builtin caffeinate command csh dash defaults deno docker doas env eval exec fish ksh launchctl lua nc
  nice node nohup npx open osascript perl php python ruby sed sh ssh source sudo swift tcsh time uvx xargs zsh`.split(
    /\s+/,
  ),
);

/** What takes away or runs something, though the same program mostly doesn't. */
const harsher = [
  /^\S+( \S+)? (publish|unpublish|push|deploy|exec|x|delete|destroy|prune)\b/,
  /^git .*(--output|--exec|--ext-diff|-pack|ext::)/s,
  /^find .* -(delete|exec|ok|f)/s,
  /^git (-C \S+ )*(--|-c|clean|config|filter|reflog|reset|restore|rm|stash|update-ref|branch -D|checkout (-f|--|\.))/,
  /^make .*(-f|--file|--makefile|--eval|SHELL=)/s,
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
