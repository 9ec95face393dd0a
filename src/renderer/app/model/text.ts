import { cut, isRecord, list, record, withoutHidden } from "../../../shared/read.ts";
import { unvendor } from "../../../shared/scrub.ts";
import { dayText, weekdayText } from "../../../shared/times.ts";
import { endsCode, fenceOf } from "./code.ts";
import { stripForm, stripSessions } from "./fences.ts";
import type { Mention } from "./lines.ts";
import { clockOf, daysAhead, localTimes } from "./time.ts";

/** The text of a transcript's message. */
export function textOf(message: unknown): string {
  const { content } = record(message);
  if (typeof content === "string") return content;
  let text: string | undefined;
  for (const part of list(content)) {
    if (!isRecord(part) || part.type !== "text" || typeof part.text !== "string") continue;
    text = text === undefined ? part.text : `${text}\n${part.text}`;
  }
  return text ?? "";
}

const envelopeLine =
  /^\[(?:group|group-context|group-rule|group-turn|group-handoff|reaction|reaction-rule): .*\]$/;
const mediaAttached =
  /^\[media attached: media:\/\/inbound\/(.+?)---[\da-f-]+(\.[^\]\s]+)?(?: \([^)]*\))?\]$/i;

interface ReadText {
  text: string;
  files: string[];
  quote?: string;
  /** Whom the message named, under the names of then. */
  mentions?: Mention[];
}

const mentionsLine = /^\[mentions: (.*)\]$/;

const mentionsIn = (list: string): Mention[] =>
  Array.from(list.matchAll(/(.+?)=([^=,\s]+)(?:, |$)/gy), ([, name, id]) => ({ id: id!, name: name! }));

/** Tells the Bot, and every later reader, whom the names in a message meant. */
export const mentionsNote = (mentions: readonly Mention[]): string => {
  const named = new Set(mentions.map(({ id, name }) => `${name}=${id}`));
  return named.size > 0 ? `[mentions: ${[...named].join(", ")}]` : "";
};

const mediaReference = /^\[media attached: (media:\/\/inbound\/[^\]\s]+)(?: \(([^)]*)\))?\]$/i;

/** The files of a message that the gateway keeps, with the names under which they were sent. */
export const uploadsIn = (text: string): { ref: string; name: string; mimeType: string }[] =>
  text.split("\n").flatMap((line) => {
    const [, ref, mimeType = ""] = mediaReference.exec(line.trim()) ?? [];
    const [name] = ref ? cleanUser(line).files : [];
    return ref && name ? { ref, name, mimeType } : [];
  });

const added =
  /\[(?=(?:group(?:-\w+)?|reaction(?:-rule)?|mentions): |halvex-(?:kickoff|event)\]|media attached: )/gi;

/** Without what is blank around it; the tabs before the first word are empty cells of a pasted table. */
export function trimmed(text: string): string {
  let start = text.length - text.trimStart().length;
  while (text[start - 1] === "\t") start--;
  return text.slice(start).trimEnd();
}

/** A person's words as they are sent. Whatever a card put into them, they read as nothing that is added for the Bot. */
export const sendable = (text: string): string => trimmed(text).replace(added, "[\u2060");

/** What a person wrote, without the lines that were added for the Bot. */
export function cleanUser(text: string): ReadText {
  if (!text.includes("[")) return { text: trimmed(text), files: [] };
  const lines = text.split("\n");
  const quote = /^\[回复：(.+)\]$/.exec(lines[0]!.trim())?.[1];
  if (quote !== undefined) lines.shift();
  const files: string[] = [];
  const written = lines.filter((line) => {
    const words = line.trim();
    if (!words.startsWith("[") || !words.endsWith("]")) return true;
    const [, name, ending = ""] = (words.length < 2000 && mediaAttached.exec(words)) || [];
    if (name !== undefined) files.push(name + ending);
    return name === undefined && !envelopeLine.test(words);
  });
  let mentions: Mention[] = [];
  for (let last = mentionsLine.exec(written.at(-1)?.trim() ?? ""); last; ) {
    mentions = mentionsIn(last[1]!);
    written.pop();
    last = mentionsLine.exec(written.at(-1)?.trim() ?? "");
  }
  return {
    text: trimmed(written.join("\n")),
    files,
    ...(quote !== undefined && { quote }),
    ...(mentions.length > 0 && { mentions }),
  };
}

/** Where a Bot's answer says only this, the Bot has nothing to say. */
export const pass = "[[pass]]";

/** What remains of a Bot's text without its first pass. */
export const said = (text: string): string => text.replace(pass, "").trim();

const blockMark = "```halvex-";

export const hasBlock = (text: string): boolean => text.includes(blockMark);

const forPeople = (text: string): string =>
  withoutMarks(hasBlock(text) ? stripSessions(stripForm(text)) : text);

/** What a Bot wrote, in few lines; its time markers stay. */
export const cleanBot = (text: string): string => folded(forPeople(text)).trim();

/** The same as a person reads it: its code keeps all of its lines. */
export const writtenBy = (text: string): string => foldedBesideCode(forPeople(text)).trim();

const reactionMark = /\[\[react:[^[\]]+\]\]/g;
const media = /media:/i;
const mediaLine = /^[ \t]*MEDIA:(.*)$/gim;

/** Takes out what is meant for the application; line by line, but for a reaction that spans lines. */
export function withoutMarks(text: string): string {
  const told = unvendor(text);
  const words = told.includes("[[react:") ? told.replace(reactionMark, "") : told;
  if (!media.test(words)) return words;
  return words.replace(mediaLine, (line, rest: string) => (mediaPath(rest) === undefined ? line : ""));
}

const folded = (text: string): string => text.replace(/\n{3,}/g, "\n\n");

/** Makes one of several blank lines, but for those of code. `fence` is what the code began with in which it starts. */
export const foldedBesideCode = (text: string, fence?: string): string =>
  text.includes("\n\n\n") ? readBesideCode(text, fence).text : text;

/** The same, and what the code began with in which the text ends. */
export function readBesideCode(text: string, fence?: string): { text: string; fence?: string } {
  if (!fence && !/```|~~~/.test(text)) return { text: folded(text) };
  let read = "";
  let from = 0;
  let open = fence;
  for (let at = 0; at <= text.length; ) {
    const end = text.indexOf("\n", at);
    const next = end < 0 ? text.length + 1 : end + 1;
    const line = text.slice(at, next - 1);
    if (open ? endsCode(line, open) : fenceOf(line)) {
      // The line itself belongs to the code, but not its end.
      const border = open ? next - 1 : at;
      const part = text.slice(from, border);
      read += open ? part : folded(part);
      from = border;
      open = open ? undefined : fenceOf(line);
    }
    at = next;
  }
  const rest = text.slice(from);
  return { text: read + (open ? rest : folded(rest)), ...(open && { fence: open }) };
}

/** The emoji with which a Bot answers the person's message. */
export const reactionIn = (text: string): string =>
  text.includes("[[react:") ? (/\[\[react:([^[\]]+)\]\]/.exec(text)?.[1]?.trim() ?? "") : "";

/** The names of the files that a Bot's text hands over. */
export function mediaNames(text: string): string[] {
  if (!media.test(text)) return [];
  const names = Array.from(text.matchAll(mediaLine), ([, rest]) => nameIn(mediaPath(rest!) ?? ""));
  return names.filter((name) => name !== "");
}

/** The path of a media line, which may stand between backticks. */
function mediaPath(rest: string): string | undefined {
  const path = rest.trim().replace(/^`/, "").replace(/`$/, "");
  return path === "" || path.includes("`") ? undefined : path.trim();
}

const nameIn = (path: string): string => path.replace(/^file:\/\//i, "").replace(/^.*[/\\]/, "");

const fencedCode = /```[\s\S]*?```/g;
/** Under the head of a table. */
const divider = /^[ \t]*(?:\|[ \t]*)?:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)+(?:\|[ \t]*)?(?:\n|$)/gm;
const marks = /[*_~`#>|<\\[]|--/;

const target = String.raw` {0,3}\[([^\]^\n][^\]\n]*)\]:\s*(\S+)(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?[ \t]*(?:\n|$)`;
/** Paragraphs that say only where the links of others lead, and what nobody sees. */
const targets = new RegExp(`(?<=^|\\n[ \\t]*\\n)(?:${target})+`, "g");

/** Puts the addresses that stand apart to the links that name them. */
function joinTargets(text: string, link: (label: string, address: string) => string): string {
  const known = new Map<string, string>();
  const words = text.replace(targets, (all) => {
    for (const [, name = "", address = ""] of all.matchAll(new RegExp(target, "g")))
      known.set(name.toLowerCase(), address);
    return "";
  });
  if (known.size === 0) return text;
  return words.replace(/\[([^[\]]+)\](?:\[([^[\]]*)\])?(?!\()/g, (whole, label: string, name?: string) => {
    const address = known.get((name || label).toLowerCase());
    return address === undefined ? whole : link(label, address);
  });
}

/** The words of a Markdown text as on the screen; code stays as it is written. */
function unmarked(text: string, link: (label: string, address: string) => string): string {
  if (!marks.test(text)) return text;
  const code: string[] = [];
  const keep = (_: string, inner: string) => `\uE000${code.push(inner) - 1}\uE000`;
  const words = text
    .replace(/```[^\n`]*\n([\s\S]*?)```/g, keep)
    .replace(/`([^`\n]+)`/g, keep)
    .replace(/^(?:[ \t]*>)+ ?/gm, "");
  return joinTargets(words, link)
    .replace(divider, "")
    .replace(/^[ \t]*(?:\|[ \t]*)?:?---[-|: \t]*(?:\n|$)/gm, "")
    .replace(/^[ \t]*\|(.*)\|[ \t]*$/gm, (_, cells: string) =>
      cells
        .split("|")
        .map((cell) => cell.trim())
        .join("\t"),
    )
    .replace(/!\[([^[\]]*)\]\((?:[^()\n]|\([^()\n]*\))*\)/g, "$1")
    .replace(
      /\[([^[\]]*)\]\(((?:[^()\s]|\([^()\s]*\))*)(?:[ \t][^()\n]*)?\)/g,
      (_, label: string, address: string) => link(label, address),
    )
    .replace(/^#{1,6}[ \t]+/gm, "")
    .replace(/(?<!\d(?=\*\*\d))\*\*(.+?)\*\*/g, "$1")
    .replace(/(?<![\p{L}\p{N}_])__((?:[^_\n]|_(?!_))+)__(?![\p{L}\p{N}_])/gu, "$1")
    .replace(/(?<![\p{L}\p{N}_\\])_(?!\s)([^_\n]+)_(?![\p{L}\p{N}_])/gu, "$1")
    .replace(/~~(.+?)~~/g, "$1")
    .replace(/<br\s*\/?>/gi, "\n")
    .replace(/(^|[^*\w])\*(?!\s)([^*\n]+)\*/gm, "$1$2")
    .replace(/\\([!-/:-@[-`{-~])/g, "$1")
    .replace(/\uE000(\d+)\uE000/g, (mark, place: string) => code[Number(place)] ?? mark);
}

/** A Markdown text as one plain line. */
export const plain = (text: string): string =>
  unmarked(localTimes(text).replace(fencedCode, " "), (label) => label)
    .replace(/\s+/g, " ")
    .trim();

/** What a Bot said, for another one to read: in square brackets stands only what it is told by others, and nothing unseen. */
export const outOfBrackets = (text: string): string =>
  withoutHidden(text).replaceAll("[", "［").replaceAll("]", "］");

/** A line's text as another message quotes it. */
export function quoteOf(text: string): string {
  // Of an answer that is nothing but code, the code.
  const line = outOfBrackets(plain(text) || plain(text.replace(/^[^\S\n]*```.*$/gm, "")));
  return line.length > 80 ? `${cut(line, 79)}…` : line;
}

/** A Markdown text as people paste it elsewhere. */
export const readable = (text: string): string =>
  unmarked(localTimes(text), (label, address) => (label === address ? address : `${label}（${address}）`))
    .replace(/\n{3,}/g, "\n\n")
    .trim();

/** The time words that stand between lines. */
export function stamp(at: number, now = Date.now()): string {
  const then = new Date(at);
  const time = clockOf(at);
  const days = -daysAhead(at, now);
  if (days === 0) return `今天 ${time}`;
  if (days === 1) return `昨天 ${time}`;
  if (Math.abs(days) < 7) return `${weekdayText(at)} ${time}`;
  const day = `${dayText(at)} ${time}`;
  return then.getFullYear() === new Date(now).getFullYear() ? day : `${then.getFullYear()}年${day}`;
}
