import {
  cut,
  flag,
  given,
  list,
  many,
  needing,
  type Raw,
  record,
  shape,
  string,
  text,
  unturned,
  upTo,
  withoutHidden,
  worded,
} from "../../../shared/read.ts";
import { endsCode, fenceOf } from "./code.ts";

// Fenced blocks with which a Bot writes a form, a board of coding sessions or a note on one of them.

export interface FormField {
  id: string;
  label: string;
  kind: "text" | "longtext" | "choice" | "multi" | "confirm";
  options: string[];
  optional: boolean;
  placeholder?: string;
}

export interface Form {
  title: string;
  /** The words on the button. */
  submit: string;
  fields: FormField[];
  note?: string;
}

/** What the person filled in, by field id. */
export interface FormValues {
  /** Typed texts, and the option picked of a choice. */
  text: Readonly<Record<string, string>>;
  picks: Readonly<Record<string, readonly string[]>>;
  flags: Readonly<Record<string, boolean>>;
}

const isTag = /^[\da-f]{4}$/;

/** Four hexadecimal digits, by which the Bot knows the session. */
const tag = (value: unknown): string | undefined => isTag.exec(worded(value))?.[0];

const all = Number.POSITIVE_INFINITY;

/** A text as it stands, cut. */
const short =
  (length: number) =>
  (value: unknown): string =>
    cut(withoutHidden(unturned(string(value))), length);

/** The same, and one sees that there was more. */
const begun =
  (length: number) =>
  (value: unknown): string => {
    const whole = short(all)(value);
    return whole.length > length ? `${cut(whole, length - 1)}…` : whole;
  };

const texts =
  (most: number, length: number) =>
  (value: unknown): string[] =>
    list(value)
      .filter((entry) => typeof entry === "string")
      .slice(0, most)
      .map(short(length));

const readItem = shape({
  tag,
  project: short(40),
  title: given(short(60)),
  ago: short(16),
  line: given(begun(160)),
  /** The session waits for a permission. */
  approve: flag,
});

const readItems = many(needing(readItem, "tag"), 20);

const readBoard = shape({
  waiting: readItems,
  running: readItems,
  /** Where a new session can be started. */
  projects: texts(6, 40),
});

export type Board = ReturnType<typeof readBoard>;
export type BoardItem = Board["waiting"][number];

const stateWords = { done: "做完了", ask: "在问你", perm: "等你批准", error: "出错了" };

const turnReader = (most: { summary: number; question: number; body: number }) =>
  shape({
    kind: (value) => (Object.hasOwn(stateWords, worded(value)) ? (value as keyof typeof stateWords) : "done"),
    tag,
    project: upTo(40),
    title: given(upTo(80)),
    summary: upTo(most.summary),
    question: given(upTo(most.question)),
    options: texts(6, 40),
    /** Markdown. */
    body: upTo(most.body),
  });

/** What a session did in its last turn, or what it asks: nobody can answer what was cut off. */
const readTurn = turnReader({ summary: 200, question: all, body: 40_000 });

/** Nor approve it. */
const readPermission = turnReader({ summary: all, question: all, body: all });

const openers = { form: "```halvex-form", sessions: "```halvex-sessions", turn: "```halvex-turn" };

/** A text without the first block of a kind, and what the block said. An unfinished block ends the text. */
function extract<T>(text: string, opener: string, parse: (body: string) => T | undefined): [string, T?] {
  const start = blockStart(text, opener);
  if (start < 0) return [text];
  const before = text.slice(0, start);
  const end = text.indexOf("\n```", start + opener.length);
  if (end < 0) return [before.trim()];
  const found = parse(text.slice(start + opener.length, end));
  if (!found) return [text];
  return [(before + text.slice(end + 4).replace(/^\n/, "")).trim(), found];
}

/** An opener inside other code, or before anything but JSON, only speaks of a block. */
function blockStart(text: string, opener: string): number {
  let code = "";
  let read = 0;
  for (let at = text.indexOf(opener); at >= 0; at = text.indexOf(opener, at + opener.length)) {
    if (text[at - 1] === "`" || !/^\s*(?:[{[]|$)/.test(text.slice(at + opener.length))) continue;
    const line = text.lastIndexOf("\n", at) + 1;
    code = openCode(text.slice(read, line), code);
    read = line;
    if (code === "") return at;
  }
  return -1;
}

/** The fence of the code that is still open after these lines. */
function openCode(lines: string, before: string): string {
  let open = before;
  for (const line of lines.split("\n")) {
    if (open === "") open = fenceOf(line) ?? "";
    else if (endsCode(line, open)) open = "";
  }
  return open;
}

export function extractForm(text: string): { text: string; form?: Form } {
  const [rest, form] = extract(text, openers.form, parseForm);
  return form ? { text: rest, form } : { text: rest };
}

export function extractSessions(text: string): { text: string; board?: Board } {
  const [rest, board] = extract(text, openers.sessions, parseSessions);
  return board ? { text: rest, board } : { text: rest };
}

export function extractTurn(text: string): { text: string; note?: TurnNote } {
  const [rest, note] = extract(text, openers.turn, parseTurn);
  return note ? { text: rest, note } : { text: rest };
}

export const stripForm = (text: string): string => extractForm(text).text;
export const stripSessions = (text: string): string => extractTurn(extractSessions(text).text).text;

function parsed(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return undefined;
  }
}

/** One bad field rejects the whole form. */
export function parseForm(body: string): Form | undefined {
  const raw = record(parsed(body));
  const entries = list(raw.fields);
  const fields = entries.slice(0, 8).map((entry, index) => fieldOf(record(entry), index));
  if (fields.length === 0 || entries.length > 8 || !fields.every((field) => field !== undefined))
    return undefined;
  if (new Set(fields.map(({ id }) => id)).size < fields.length) return undefined;
  const note = short(240)(raw.note);
  return {
    title: short(80)(raw.title) || "需要你填一下",
    submit: short(12)(raw.submit) || "提交",
    fields,
    ...(note && { note }),
  };
}

const kinds: readonly string[] = [
  "text",
  "longtext",
  "choice",
  "multi",
  "confirm",
] satisfies FormField["kind"][];

function fieldOf(raw: Raw, index: number): FormField | undefined {
  const label = text(raw.label, 80);
  const kind = typeof raw.type === "string" ? raw.type : "text";
  const options = list(raw.options)
    .filter((option) => typeof option === "string" || typeof option === "number")
    .map((option) => short(60)(String(option)));
  const picked = kind === "choice" || kind === "multi";
  if (label === "" || !kinds.includes(kind)) return undefined;
  if (picked && (options.length === 0 || options.length > 12)) return undefined;
  return {
    id: typeof raw.id === "string" && raw.id !== "" ? raw.id : `f${index}`,
    label,
    kind: kind as FormField["kind"],
    options,
    optional: raw.optional === true,
    ...(typeof raw.placeholder === "string" && { placeholder: raw.placeholder }),
  };
}

export function parseSessions(body: string): Board | undefined {
  const value = parsed(body);
  return typeof value === "object" && value !== null ? readBoard(value) : undefined;
}

export function parseTurn(body: string) {
  const value = parsed(body);
  return needing(record(value).kind === "perm" ? readPermission : readTurn, "tag")(value);
}

export type TurnNote = NonNullable<ReturnType<typeof parseTurn>>;

/** Field ids come from outside and may be the name of anything that every object has. */
export const own = <T>(values: Readonly<Record<string, T>>, id: string): T | undefined =>
  Object.hasOwn(values, id) ? values[id] : undefined;

/** The message that answers a form. */
export function formAnswer({ title, fields }: Form, values: FormValues): string {
  const answers = fields.map((field) => `${field.label}：${answerTo(field, values) || "（没填）"}`);
  return [`【${title}】`, ...answers].join("\n");
}

function answerTo({ id, kind, options }: FormField, { text, picks, flags }: FormValues): string {
  if (kind === "confirm") return own(flags, id) ? "是" : "否";
  if (kind === "multi") return options.filter((option) => own(picks, id)?.includes(option)).join("、");
  return own(text, id)?.trim() ?? "";
}

/** A required answer is missing. */
export const formMissing = ({ fields }: Form, values: FormValues): boolean =>
  fields.some((field) => !field.optional && field.kind !== "confirm" && !answerTo(field, values));

/** By this quote the Bot knows which session a message is for. */
export const sessionQuote = ({ tag, project }: Pick<BoardItem, "tag" | "project">): string =>
  `${tag} · ${project}`;

export const turnState = ({ kind }: TurnNote): string => stateWords[kind];

export const turnPreview = (note: TurnNote): string =>
  `${note.title ?? note.project}：${cut(note.question || note.summary, 240) || turnState(note)}`;
