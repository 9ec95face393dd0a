import { withoutHidden } from "../../../shared/read.ts";
import { type MentionTarget, quoteBlock } from "../../app/model/draft.ts";
import { hash } from "../../app/model/looks.ts";
import { thisPage, write } from "../../app/surroundings/surroundings.ts";
import { composing } from "../kit/keyboard.ts";
import { createHistory, type Kind } from "./history.ts";
import {
  between,
  type Caret,
  type Change,
  cutOut,
  draftOf,
  endOf,
  lengthOf,
  linesOf,
  type Pieces,
  quotes,
  type Row,
  replace,
  rowsOf,
  sameCaret,
  taken,
} from "./rows.ts";
import { createSurface } from "./surface.ts";

export interface FieldEvents {
  onChange(draft: string): void;
  /** What stands between "@" and the caret; nothing while no name is being typed. */
  onQuery(query?: string): void;
  /** Hears of a key first; a key whose default it prevents does nothing here. */
  onKeyDown?(event: KeyboardEvent): void;
  onFiles?(files: File[]): void;
}

export interface Field {
  /** Shows a draft; nothing happens when it is the one that stands here. */
  show(draft: string, targets: readonly MentionTarget[]): void;
  /** Puts the caret at the end. */
  focus(): void;
  /** Puts a quote where the selection is, else at the end. */
  quote(text: string): void;
  /** Puts a name in the place of the "@" that is being typed. */
  mention(target: MentionTarget): void;
  /** Takes what an input method is still writing as it stands. */
  settle(): void;
}

const written = (text: string): Pieces[] =>
  withoutHidden(text)
    .replace(/\r\n?/g, "\n")
    .replaceAll("\u00a0", " ")
    .replaceAll("\u200b", "")
    .split("\n")
    .map((line) => (line ? [line] : []));

/** A message that came back may stand beside what is being written, letters and all: puts there what these became. */
function renew(draft: string, before: string, now: string): string | undefined {
  const at = `\n\n${draft}\n\n`.indexOf(`\n\n${before}\n\n`);
  return before && at >= 0 ? draft.slice(0, at) + now + draft.slice(at + before.length) : undefined;
}

const copiedKey = "halvex.copied-draft";

/** Tells what left a draft here from what a web page lays on the clipboard, however much it looks like a quote. */
const signOf = (draft: string): string => `${hash(draft)}-${draft.length}`;

/**
 * Makes an element the field of a draft until `signal` ends it. Every edit goes through the rows and only its rows
 * are drawn again; the browser itself writes for input methods alone.
 */
export function createField(
  root: HTMLElement,
  glyph: Node,
  events: () => FieldEvents,
  signal: AbortSignal,
): Field {
  const surface = createSurface(root, glyph);
  const history = createHistory();
  let draft: string | undefined;
  let targets: readonly MentionTarget[] = [];
  /** Where an input method is writing, and what stood there before. */
  let composed: { row: Row; from: Caret } | undefined;
  /** A draft from elsewhere that waits until it is done. */
  let waiting: string | undefined;
  /** The selection as the focus went: a field elsewhere takes the page's only one along. */
  let left: [Caret, Caret] | undefined;
  /** The rest of a line that was deleted by Ctrl K, for Ctrl Y. */
  let killed = "";
  /** The last query that was told; null before the first. */
  let asked: string | undefined | null = null;

  const selection = (): [Caret, Caret] => {
    const end = endOf(surface.rows);
    return surface.selected() ?? [end, end];
  };

  function report(): void {
    draft = draftOf(surface.rows);
    root.toggleAttribute("data-empty", draft === "");
    events().onChange(draft);
    ask(query());
  }

  function ask(next?: string): void {
    if (next === asked) return;
    asked = next;
    events().onQuery(next);
  }

  function query(): string | undefined {
    const caret = getSelection();
    const node = caret?.isCollapsed ? caret.focusNode : null;
    if (!(node instanceof Text) || !root.contains(node)) return undefined;
    const typed = node.data.slice(Math.max(0, caret!.focusOffset - 26), caret!.focusOffset);
    // Chinese has no blank before a name, and a mail address none either.
    return /(?<![\w.%+-])@([^\s@]{0,24})$/.exec(typed)?.[1];
  }

  function apply(change: Change): void {
    surface.apply(change);
    if (left) left = [change.caret, change.caret];
  }

  function go(change: Change): void {
    apply(change);
    surface.select(change.caret);
    report();
  }

  function edit(from: Caret, to: Caret, lines: readonly Pieces[], kind: Kind): void {
    const change = replace(surface.rows, from, to, lines);
    history.add(change, selection()[1], kind);
    go(change);
  }

  const type = (from: Caret, to: Caret, text: string): void =>
    edit(from, to, written(text), text.length > 1 ? "whole" : "type");

  /** Puts what is pasted or dropped between two places. */
  function put(from: Caret, to: Caret, data: DataTransfer): void {
    const text = data.getData("text/plain").replace(/\r\n?/g, "\n");
    // Of a quote one sees only the beginning.
    const own = thisPage.storage.getItem(copiedKey) === signOf(text);
    if (text) edit(from, to, own ? linesOf(rowsOf(text, targets)) : written(text), "whole");
  }

  /** Answers whether anything is selected that can be taken along. */
  function give(data: DataTransfer): boolean {
    const [from, to] = selection();
    if (sameCaret(from, to)) return false;
    const draft = draftOf(between(surface.rows, from, to));
    data.setData("text/plain", draft);
    write(thisPage.storage, copiedKey, signOf(draft));
    return true;
  }

  function onBeforeInput(event: InputEvent): void {
    if (!event.cancelable) return;
    event.preventDefault();
    const { inputType, data, dataTransfer } = event;
    const range = event.getTargetRanges()[0];
    if (inputType === "historyUndo") history.undo().forEach(go);
    else if (inputType === "historyRedo") history.redo().forEach(go);
    else if (range) {
      const from = surface.placeOf(range.startContainer, range.startOffset);
      const to = surface.placeOf(range.endContainer, range.endOffset);
      const ends = inputType === "insertParagraph" || inputType === "insertLineBreak";
      const yanked = inputType === "insertFromYank" ? killed : undefined;
      const text = ends ? "\n" : (yanked ?? data);
      if (inputType.startsWith("delete")) remove(from, to, inputType);
      else if (!inputType.startsWith("insert")) return;
      else if (text) type(from, to, text);
      else if (dataTransfer) put(from, to, dataTransfer);
    }
  }

  function remove(start: Caret, end: Caret, kind: string): void {
    const { rows } = surface;
    const [from, to] = sameCaret(...selection()) ? taken(rows, start, end, kind) : [start, end];
    if (kind.includes("Line")) killed = draftOf(between(rows, from, to));
    if (!sameCaret(from, to)) edit(from, to, [[]], kind === "deleteByDrag" ? "drag" : "delete");
  }

  /** The input method finds a row of text to write in, and no selection that the browser would take out. */
  function onCompositionStart(): void {
    const [start, end] = selection();
    if (!sameCaret(start, end)) edit(start, end, [[]], "type");
    const [place] = selection();
    if (quotes(surface.rows[place.row]!)) {
      edit(place, place, [[], []], "type");
      if (place.at === 0) surface.select(place);
    }
    const [from] = selection();
    composed = { row: surface.rows[from.row]!, from };
  }

  function onInput(): void {
    if (!composed) takeOver();
    else if (waiting === undefined) {
      surface.adopt(composed.from.row);
      report();
    }
  }

  /** What a program has typed in the person's stead, as the browser lets it. */
  function takeOver(): void {
    const { rows } = surface;
    const text = surface.reclaim();
    if (text !== undefined) {
      const after = rowsOf(text, targets);
      const caret = endOf(after);
      history.add({ at: 0, before: rows, after, caret }, endOf(rows), "whole");
      go({ at: 0, before: [], after, caret });
      return;
    }
    const [, caret] = selection();
    const before = rows[caret.row]!;
    const after = surface.adopt(caret.row);
    const from = { row: caret.row, at: caret.at - lengthOf(after.pieces) + lengthOf(before.pieces) };
    history.add({ at: caret.row, before: [before], after: [after], caret }, from, "type");
    report();
  }

  function onCompositionEnd({ data }: CompositionEvent): void {
    if (!composed) return;
    const { row, from } = composed;
    composed = undefined;
    const after = surface.adopt(from.row);
    const changed = draftOf([row]) !== draftOf([after]);
    if (!changed || after.pieces.length === 0) surface.restore(from);
    if (changed) {
      const [, caret] = selection();
      history.add({ at: from.row, before: [row], after: [after], caret }, from, "type");
    }
    if (waiting === undefined) {
      report();
      return;
    }
    const renewed = renew(waiting, draft!, draftOf(surface.rows));
    show(renewed ?? waiting, targets);
    waiting = undefined;
    const end = endOf(surface.rows);
    if (renewed !== undefined) report();
    else if (data) type(end, end, data);
  }

  function onKeyDown(event: KeyboardEvent): void {
    surface.approach();
    events().onKeyDown?.(event);
    if (event.defaultPrevented || composing(event)) return;
    const key = event.key.toLowerCase();
    const undoes = key === "z" && (event.metaKey || event.ctrlKey) && !event.altKey;
    if (key === "enter") type(...selection(), "\n");
    else if (undoes) (event.shiftKey ? history.redo() : history.undo()).forEach(go);
    else return;
    event.preventDefault();
  }

  function onCopy(event: ClipboardEvent): void {
    event.preventDefault();
    if (give(event.clipboardData!) && event.type === "cut") edit(...selection(), [[]], "whole");
  }

  function onPaste(event: ClipboardEvent): void {
    const data = event.clipboardData!;
    event.preventDefault();
    // Office programs put a picture beside the text that is copied.
    const text = data.getData("text/plain") && data.types.includes("text/html");
    if (data.files.length > 0 && !text) events().onFiles?.([...data.files]);
    else put(...selection(), data);
  }

  function show(next: string, known: readonly MentionTarget[]): void {
    targets = known;
    if (next === draft) {
      waiting = undefined;
      return;
    }
    if (composed) {
      waiting = next;
      return;
    }
    const after = rowsOf(next, targets);
    const [from, to] = draft === undefined ? [] : selection();
    const stays = to !== undefined && !sameCaret(to, endOf(surface.rows)) && beginsSame(after, to);
    const change = { at: 0, before: surface.rows, after, caret: stays ? to : endOf(after) };
    if (to) history.add(change, to, "outside");
    apply(change);
    draft = next;
    root.toggleAttribute("data-empty", draft === "");
    if (document.activeElement === root) surface.select(change.caret, stays ? from : undefined);
    if (typeof asked === "string") ask(query());
  }

  /** Whether other rows begin as these do, up to that place. */
  function beginsSame(rows: readonly Row[], place: Caret): boolean {
    const start = { row: 0, at: 0 };
    const upTo = (some: readonly Row[]) => draftOf(between(some, start, place));
    return place.row < rows.length && upTo(rows) === upTo(surface.rows);
  }

  const on = <K extends keyof HTMLElementEventMap>(
    name: K,
    hear: (event: HTMLElementEventMap[K]) => unknown,
  ): void => root.addEventListener(name, hear, { signal });
  on("beforeinput", onBeforeInput);
  on("input", onInput);
  on("compositionstart", onCompositionStart);
  on("compositionend", onCompositionEnd);
  on("keydown", onKeyDown);
  on("keyup", ({ key }) => /^(?:Arrow|Home$|End$)/.test(key) && ask(query()));
  on("mouseup", () => ask(query()));
  on("blur", () => {
    left = surface.selected();
  });
  // The browser would go on before the first letter. A press chooses its own place after this.
  on("focus", () => {
    const [from, to] = left ?? [endOf(surface.rows), endOf(surface.rows)];
    if (draft !== undefined) surface.select(to, from);
  });
  on("copy", onCopy);
  on("cut", onCopy);
  on("paste", onPaste);
  on("dragstart", (event) => event.dataTransfer && give(event.dataTransfer));
  signal.addEventListener("abort", () => typeof asked === "string" && ask());
  // Files that are dropped are for the chat.
  on("drop", (event) => event.dataTransfer?.files.length && event.preventDefault());

  return {
    show,

    focus() {
      root.focus({ preventScroll: true });
      if (!composed) surface.select(endOf(surface.rows));
    },

    quote(text) {
      const place = selection();
      root.focus({ preventScroll: true });
      edit(...place, [[{ kind: "quote", lines: `${quoteBlock(text)}\n` }], []], "whole");
    },

    mention(target) {
      const [, caret] = selection();
      const typed = cutOut(surface.rows[caret.row]!.pieces, 0, caret.at).at(-1);
      const length =
        typeof typed === "string" && typed.includes("@") ? typed.length - typed.lastIndexOf("@") : 0;
      edit({ row: caret.row, at: caret.at - length }, caret, [[{ ...target }, " "]], "whole");
      ask();
    },

    settle() {
      if (!composed) return;
      root.blur();
      root.focus({ preventScroll: true });
    },
  };
}
