import { whole } from "./lines.ts";

// A Bot's standing instructions are files of its workspace, in which some blocks belong to the system.

/** What the person wrote about a Bot. */
export interface Profile {
  about: string;
  /** What an empty chat offers to begin with; at most 4. */
  starters: string[];
}

export const fallbackStarters = [
  "你能帮我做些什么？",
  "每个工作日早上 9 点，把我今天要做的事列给我",
  "帮我查一下明天的天气",
];

type Block = "rules" | "about" | "tools";

const startOf = (block: Block): string => `<!-- halvex:${block}:start -->`;
const endOf = (block: Block): string => `<!-- halvex:${block}:end -->`;
const aboutHeading = "## 用户给你的描述";
const startersHeading = "### 用户常这样开头";

/** The first block of a kind with its markers, and what stands around it. */
function split(text: string, block: Block): { whole: string; before: string; after: string } | undefined {
  const start = text.indexOf(startOf(block));
  const end = start < 0 ? -1 : text.indexOf(endOf(block), start);
  if (end < 0) return undefined;
  const next = end + endOf(block).length;
  return { whole: text.slice(start, next), before: text.slice(0, start), after: text.slice(next) };
}

/** The about block's body and what stands around it; nothing without a whole block. */
export function block(text: string): { body: string; before: string; after: string } | undefined {
  const found = split(text, "about");
  if (!found) return undefined;
  const body = found.whole.slice(startOf("about").length, -endOf("about").length).trim();
  return {
    body: body.startsWith(aboutHeading) ? body.slice(aboutHeading.length).trim() : body,
    before: found.before.trim(),
    after: found.after.trim(),
  };
}

/** A body's own text, and its sections from the first "### " line on. */
function parts(body = ""): { about: string; sections: string } {
  const at = body.search(/^### /m);
  return at < 0
    ? { about: body, sections: "" }
    : { about: body.slice(0, at).trim(), sections: body.slice(at) };
}

export const readAbout = (text: string): string => parts(block(text)?.body).about;

export function readStarters(text: string): string[] {
  const [, after = ""] = (block(text)?.body ?? "").split(startersHeading, 2);
  const lines = after.split("\n").slice(1);
  const next = lines.findIndex((line) => line.startsWith("### "));
  return lines
    .slice(0, next < 0 ? undefined : next)
    .map((line) => line.trim())
    .filter((line) => line.startsWith("- "))
    .map((line) => line.slice(2).trim())
    .filter((starter) => starter !== "")
    .slice(0, 4);
}

const joined = (...texts: string[]): string => texts.filter((text) => text !== "").join("\n\n");
const lineEnded = (text: string): string => (text.endsWith("\n") ? text : `${text}\n`);

const markers = /<!-- halvex:(?:rules|about|tools):(?:start|end) -->/g;

/** "AGENTS.md" with another about text, and more sections before those of its block, which stay. */
export function writeAbout(about: string, text: string, sections = ""): string {
  const old = block(text);
  const rest = old ? joined(old.before, old.after) : text;
  // A heading of the person's own must not read as a section; behind a space it is still a heading.
  const own = about.trim().replace(/^### /gm, " $&");
  const body = joined(joined(own, sections).replace(markers, " "), parts(old?.body).sections);
  if (body === "") return lineEnded(rest);
  const written = `${startOf("about")}\n${aboutHeading}\n\n${body}\n${endOf("about")}`;
  const rules = rest.indexOf(endOf("rules"));
  const place = rules < 0 ? 0 : rules + endOf("rules").length;
  return `${joined(rest.slice(0, place), written, rest.slice(place).trim())}\n`;
}

/** A proposed file fitted around the blocks of the current one, which a proposal can't change. */
export function merge(proposed: string, current: string, file: string): string {
  const kept: Block[] = file === "AGENTS.md" ? ["rules", "about"] : file === "TOOLS.md" ? ["tools"] : [];
  if (kept.length === 0) return lineEnded(proposed);
  const body = without(proposed, kept);
  const blocks = kept.map((kind) => split(current, kind)?.whole ?? "");
  return `${file === "TOOLS.md" ? joined(body, ...blocks) : joined(...blocks, body)}\n`;
}

/** Taking out one block may join the halves of another, and a marker left alone would begin one with what follows. */
function without(text: string, kinds: readonly Block[]): string {
  for (const kind of kinds) {
    const found = split(text, kind);
    if (found) return without(found.before + found.after, kinds);
  }
  return text.replace(markers, " ").trim();
}

export interface DiffRow {
  mark: "+" | "-" | " ";
  line: string;
}

/** The changed lines of a text, each with two unchanged ones around it. */
export function diff(before: string, after: string): DiffRow[] {
  const a = before.split("\n");
  const b = after.split("\n");
  const change = a.findIndex((line, at) => line !== b[at]);
  const start = Math.max(0, (change < 0 ? a.length : change) - 2);
  const rows = walked(a.slice(start), b.slice(start));
  return rows.filter((_, at) => rows.slice(Math.max(0, at - 2), at + 3).some(({ mark }) => mark !== " "));
}

/** The comparison needs room for each pair of lines. */
const mostPairs = 10_000_000;

function walked(a: readonly string[], b: readonly string[]): DiffRow[] {
  if (a.length * b.length > mostPairs)
    return [
      ...a.map((line): DiffRow => ({ mark: "-", line })),
      ...b.map((line): DiffRow => ({ mark: "+", line })),
    ];
  const rows: DiffRow[] = [];
  const common = commonLengths(a, b);
  const width = b.length + 1;
  let i = 0;
  let j = 0;
  while (i < a.length || j < b.length) {
    if (i < a.length && j < b.length && a[i] === b[j]) {
      rows.push({ mark: " ", line: a[i++]! });
      j++;
    } else if (
      j < b.length &&
      (i === a.length || common[i * width + j + 1]! >= common[(i + 1) * width + j]!)
    ) {
      rows.push({ mark: "+", line: b[j++]! });
    } else {
      rows.push({ mark: "-", line: a[i++]! });
    }
  }
  return rows;
}

/** For each pair of ends of both lists, how many lines they have in common in this order. */
function commonLengths(a: readonly string[], b: readonly string[]): Uint32Array {
  const width = b.length + 1;
  const lengths = new Uint32Array((a.length + 1) * width);
  for (let i = a.length - 1; i >= 0; i--) {
    for (let j = b.length - 1; j >= 0; j--) {
      const at = i * width + j;
      lengths[at] =
        a[i] === b[j] ? lengths[at + width + 1]! + 1 : Math.max(lengths[at + width]!, lengths[at + 1]!);
    }
  }
  return lengths;
}

/** One press says a starter: what is longer nobody takes in at a glance. */
const longestStarter = 120;

export const profileIn = (content: string): Profile => ({
  about: readAbout(content),
  starters: readStarters(content)
    .map(whole)
    .filter(({ length }) => length <= longestStarter),
});
