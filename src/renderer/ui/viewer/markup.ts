import { cut } from "../../../shared/read.ts";
import { longestNote, type Mark } from "./marks.ts";

/** What stands on the shown picture and in the field, and which tool is at hand. */
export interface Markup {
  readonly marks: readonly Mark[];
  /** The text of the field: in markup mode the note on the whole picture. */
  readonly note: string;
  readonly marking: boolean;
  readonly pen: boolean;
  /** The mark whose note is being written, and its note before that. */
  readonly open?: { readonly id: string; readonly was: string };
}

interface MarkDraft {
  readonly marks: readonly Mark[];
  readonly note: string;
}

const mostMarks = 64;

/** Marks that were not sent, by chat and picture, for as long as the page lives. */
const drafts = new Map<string, MarkDraft>();

export const draftOf = (key: string): MarkDraft | undefined => drafts.get(key);

/** Outside markup mode the field holds a question, and the draft's own note stays. */
export function keepDraft(key: string, { marks, note, marking }: Markup): void {
  if (marks.length > 0) drafts.set(key, { marks, note: marking ? note : (drafts.get(key)?.note ?? "") });
  else drafts.delete(key);
}

const resting = { pen: false, open: undefined } as const;

/** The markup that a picture begins with, when there is this question about it. */
export function begin(key: string, question = ""): Markup {
  const { marks, note } = drafts.get(key) ?? { marks: [], note: "" };
  return { marks, note: joined(note, question), marking: marks.length > 0, ...resting };
}

/** What stands in the field, unless it goes with the marks. */
export const questionIn = ({ marks, note, marking }: Markup): string =>
  marking && marks.length > 0 ? "" : note;

export const enterMarking = (markup: Markup, key: string): Markup => ({
  ...markup,
  note: joined(drafts.get(key)?.note ?? "", markup.note),
  marking: true,
});

export function leaveMarking(markup: Markup): Markup {
  const { marks, note } = closeNote(markup);
  return { marks, note: marks.length > 0 ? "" : note, marking: false, ...resting };
}

/** Ends the writing of a note. A new mark that got none goes again; with `cancel` the note is as it was. */
export function closeNote(markup: Markup, cancel = false): Markup {
  const { open, marks } = markup;
  if (!open) return markup;
  const mark = marks.find(({ id }) => id === open.id);
  const closed = { ...markup, open: undefined };
  if (!mark?.note.trim() && !open.was.trim()) return { ...closed, marks: without(marks, open.id) };
  return cancel ? setNote(closed, open.id, open.was) : closed;
}

/** Opens a mark's note, or closes the one that is open. */
export function toggleNote(markup: Markup, id: string): Markup {
  const closed = closeNote(markup);
  const mark = closed.marks.find((one) => one.id === id);
  if (markup.open?.id === id || !mark) return closed;
  return { ...closed, pen: false, open: { id, was: mark.note } };
}

export const setNote = (markup: Markup, id: string, note: string): Markup => ({
  ...markup,
  marks: markup.marks.map((mark) => (mark.id === id ? { ...mark, note: cut(note, longestNote) } : mark)),
});

/** With `opening`, its note can be written at once. */
export const addMark = (markup: Markup, mark: Mark, opening: boolean): Markup => ({
  ...markup,
  marks: [...markup.marks, mark].slice(-mostMarks),
  ...(opening && { open: { id: mark.id, was: "" } }),
});

export function removeMark(markup: Markup, id: string): Markup {
  const open = markup.open?.id === id ? undefined : markup.open;
  return { ...markup, marks: without(markup.marks, id), open };
}

export function undo(markup: Markup): Markup {
  const last = markup.marks.at(-1);
  return last ? removeMark(markup, last.id) : markup;
}

export const clearMarks = (markup: Markup): Markup => ({ ...markup, marks: [], open: undefined });

export const chooseTool = (markup: Markup, pen: boolean): Markup => ({
  ...(pen ? closeNote(markup) : markup),
  pen,
});

/** Takes away what was sent; marks that came or changed since then stay. */
export function discard(markup: Markup, sent: readonly Mark[]): Markup {
  const marks = markup.marks.filter((mark) => !sent.includes(mark));
  return marks.length > 0 ? { ...markup, marks } : { marks, note: markup.note, marking: false, ...resting };
}

/** The same for a picture that is no longer on the screen. */
export function discardDraft(key: string, sent: readonly Mark[]): void {
  const draft = drafts.get(key);
  if (draft)
    keepDraft(key, {
      ...draft,
      marks: draft.marks.filter((mark) => !sent.includes(mark)),
      marking: true,
      pen: false,
    });
}

/** Puts the note of a picture that could not be sent back, before what was written since. */
export function restoreNote(key: string, note: string): void {
  const draft = drafts.get(key);
  if (draft) drafts.set(key, { ...draft, note: joined(note, draft.note) });
}

export const joined = (before: string, since: string): string => [before, since].filter(Boolean).join("\n");

const without = (marks: readonly Mark[], id: string): readonly Mark[] =>
  marks.filter((mark) => mark.id !== id);
