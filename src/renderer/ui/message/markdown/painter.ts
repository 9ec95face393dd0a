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
/** So does a longer line: while it is written it is read again with each word. */
const longestLine = 1000;

/** Lines are laid out in pieces of so many: one more costs the others nothing. */
const perPiece = 40;

/**
 * Shows code in an element. Code that goes on where the last one ended costs what was added: lines are read once,
 * when they are complete.
 */
export function createPainter(element: HTMLElement) {
  let language: Language | undefined;
  let state: unknown;
  /** The complete lines that are shown, and how many. */
  let complete = "";
  let lines = 0;
  let piece = element;
  /** The last line, which may still grow. */
  let rest: HTMLElement | undefined;

  function begin(next?: Language) {
    language = next;
    state = next?.startState?.(indent) ?? {};
    complete = "";
    lines = 0;
    element.replaceChildren();
  }

  return (text: string, next?: Language) => {
    const reader = text.length > longest ? undefined : next;
    if (reader !== language || !text.startsWith(complete)) begin(reader);
    rest?.remove();
    let at = complete.length;
    for (let end = text.indexOf("\n", at); end >= 0; end = text.indexOf("\n", at)) {
      if (lines++ % perPiece === 0) piece = addPiece(element);
      paintLine(piece, text.slice(at, end), language, state);
      addText(piece, "\n");
      at = end + 1;
    }
    complete = text.slice(0, at);
    rest = at < text.length ? addPiece(element) : undefined;
    if (rest) paintLine(rest, text.slice(at), language, language && copyOf(language, state));
  };
}

function addPiece(element: HTMLElement, text = ""): HTMLElement {
  const piece = document.createElement("span");
  piece.textContent = text;
  element.append(piece);
  return piece;
}

/** Blanks as nobody writes them. Whoever copies a command must see how it ends: the text keeps them all, narrowly drawn. */
const gap = /((?:[\t\u3000] *){10,}|[\s\u2800\u3164\uffa0]{40,})/;

function addText(into: HTMLElement, text: string): void {
  if (gap.test(text)) {
    for (const [index, part] of text.split(gap).entries()) {
      if (index % 2 > 0) addPiece(into, part).dataset.gap = "";
      else if (part) addPlain(into, part);
    }
  } else addPlain(into, text);
}

function addPlain(into: HTMLElement, text: string): void {
  const { lastChild } = into;
  if (lastChild instanceof Text) lastChild.appendData(text);
  else into.append(text);
}

function copyOf(language: Language, state: unknown): unknown {
  if (language.copyState) return language.copyState(state);
  return Object.fromEntries(
    Object.entries(state as object).map(([name, value]) => [name, Array.isArray(value) ? [...value] : value]),
  );
}

function paintLine(into: HTMLElement, line: string, language?: Language, state?: unknown): void {
  if (!language || line === "" || line.length > longestLine) {
    if (line) addText(into, line);
    else language?.blankLine?.(state, indent);
    return;
  }
  const stream = new StringStream(line, 4, indent);
  while (!stream.eol()) {
    stream.start = stream.pos;
    const kind = kindOf(readToken(language, stream, state));
    const text = stream.current();
    const last = into.lastChild;
    if (!kind) addText(into, text);
    else if (last instanceof HTMLElement && last.dataset.kind === kind) addText(last, text);
    else {
      const token = addPiece(into);
      token.dataset.kind = kind;
      addText(token, text);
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
