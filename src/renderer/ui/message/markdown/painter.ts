import { StringStream } from "@codemirror/streamparser";
import type { Language } from "./languages.ts";

/** The colour of a token, by the first word of what the language calls it. */
const kinds: Record<string, string> = {};
for (const [kind, names] of Object.entries({
  keyword: "keyword operatorKeyword controlKeyword definitionKeyword moduleKeyword modifier self",
  text: "string character regexp inserted",
  value: "number integer float bool atom null unit color literal constant",
  comment: "comment lineComment blockComment quote",
  name: "def function macroName heading tag tagName type typeName className builtin standard",
  detail:
    "property propertyName attribute attributeName meta annotation processingInstruction variable-2 link url",
  wrong: "deleted",
})) {
  for (const name of names.split(" ")) kinds[name] = kind;
}

const kindOf = (token: string | null): string | undefined => {
  const [name = "", ...modifiers] = token?.split(/[ .]/) ?? [];
  return modifiers.includes("standard") || modifiers.includes("definition") ? "name" : kinds[name];
};

const indent = 2;

/** More code than this stays plain. */
const longest = 200_000;

/**
 * Shows code in an element. Code that goes on where the last one ended costs what was added: lines are read once,
 * when they are complete.
 */
export function createPainter(element: HTMLElement) {
  let language: Language | undefined;
  let state: unknown;
  let shown = "";
  /** How much of the text, and how many nodes, are complete lines. */
  let complete = 0;
  let settled = 0;

  function restart(next?: Language) {
    language = next;
    state = next?.startState?.(indent) ?? {};
    element.textContent = "";
    shown = "";
    complete = 0;
    settled = 0;
  }

  function plain(text: string) {
    const node = element.firstChild;
    if (node instanceof Text && text.startsWith(shown)) node.appendData(text.slice(shown.length));
    else element.textContent = text;
  }

  function coloured(reader: Language, text: string) {
    while (element.childNodes.length > settled) element.lastChild!.remove();
    const lines = document.createDocumentFragment();
    for (let end = text.indexOf("\n", complete); end >= 0; end = text.indexOf("\n", complete)) {
      paintLine(lines, reader, state, text.slice(complete, end));
      lines.append("\n");
      complete = end + 1;
    }
    lines.normalize();
    element.append(lines);
    settled = element.childNodes.length;
    const rest = document.createDocumentFragment();
    if (complete < text.length) paintLine(rest, reader, copyOf(reader, state), text.slice(complete));
    element.append(rest);
  }

  return (text: string, next?: Language) => {
    const reader = text.length > longest ? undefined : next;
    if (reader !== language || !text.startsWith(shown)) restart(reader);
    if (reader) coloured(reader, text);
    else plain(text);
    shown = text;
  };
}

function copyOf(language: Language, state: unknown): unknown {
  if (language.copyState) return language.copyState(state);
  return Object.fromEntries(
    Object.entries(state as object).map(([name, value]) => [name, Array.isArray(value) ? [...value] : value]),
  );
}

function paintLine(into: ParentNode, language: Language, state: unknown, line: string): void {
  if (line === "") {
    language.blankLine?.(state, indent);
    return;
  }
  const stream = new StringStream(line, 4, indent);
  while (!stream.eol()) {
    stream.start = stream.pos;
    const kind = kindOf(readToken(language, stream, state));
    const text = stream.current();
    const last = into.lastChild;
    if (!kind) into.append(text);
    else if (last instanceof HTMLElement && last.dataset.kind === kind) last.append(text);
    else {
      const token = document.createElement("span");
      token.dataset.kind = kind;
      token.textContent = text;
      into.append(token);
    }
  }
}

/** A token may be empty when it only changes what the next one is. */
function readToken(language: Language, stream: StringStream, state: unknown): string | null {
  for (let tries = 0; tries < 10; tries++) {
    const token = language.token(stream, state);
    if (stream.pos > stream.start) return token;
  }
  stream.next();
  return null;
}
