import { answerTo, filledIn } from "../../../src/renderer/app/model/answers.ts";
import { type ChatLine, keyOfLine, speakerOf, toldApart } from "../../../src/renderer/app/model/lines.ts";
import { draftKey, sentDrafts } from "../../../src/renderer/app/model/mail-drafts.ts";
import { equal, sameList } from "../../../src/renderer/app/model/same.ts";
import { kept } from "../../../src/renderer/app/surroundings/kept.ts";
import type { TrailEntry } from "../../../src/shared/records.ts";

/** A line of the chat, and what stands around it. */
export interface Row {
  line: ChatLine;
  /** The same before and after the gateway has given a message its own id. */
  key: string;
  /** Space above, in pixels. */
  gap: number;
  /** The time stands above it. */
  stamp?: number;
  /** What was allowed or refused before the next line was written. */
  trails?: readonly TrailEntry[];
  /** What the person has said to a question or a card since it came. */
  answer?: string;
  /** A question that nobody has asked again since. */
  last?: true;
}

const pause = 1_800_000;

/** Every line that is drawn. */
export function rowsOf(lines: readonly ChatLine[], trails: readonly TrailEntry[]): Row[] {
  const rows: Row[] = [];
  const said = new Set<string>();
  const sent = sentDrafts(lines, (card) => kept.getItem(draftKey(card)) !== null);
  let next: string | undefined;
  /** By member, for in a room each is asked and answered by itself; a Bot in its own chat has no name here. */
  const asked = new Set<string | undefined>();
  const onWay = new Map<string, string>();
  let until = Number.POSITIVE_INFINITY;
  for (const line of lines.toReversed()) {
    const { at } = line;
    if (line.role === "steps") continue;
    const row: Row = { line, key: keyOfLine(line), gap: 14 };
    if (line.role === "ask") {
      const speaker = speakerOf(line);
      if (!asked.has(speaker)) row.last = true;
      asked.add(speaker);
      row.answer = speaker === undefined ? next : (line.answer ?? onWay.get(speaker));
    }
    if (line.role === "form") row.answer = filledIn(line.form, said);
    if (line.role === "card") row.answer = sent.get(line) ?? answerTo(line.card, said);
    if (line.role === "user") {
      next = line.text;
      if (line.to !== undefined) onWay.set(line.to, next);
      said.add(next);
    }
    if (at !== undefined) {
      const told = trails.filter((trail) => trail.at >= at && trail.at < until);
      if (told.length > 0) row.trails = told;
      until = at;
    }
    rows.push(row);
  }
  rows.reverse();
  let before: number | undefined;
  const ownKey = toldApart();
  for (const row of rows) {
    row.key = ownKey(row.key);
    const { at } = row.line;
    if (at === undefined) continue;
    if (before === undefined || at - before > pause) row.stamp = at;
    before = at;
  }
  return rows;
}

/** Turns a chat's lines into rows, time and again; a row that says what it said before keeps its identity. */
export function createRows(): typeof rowsOf {
  let rows: Row[] = [];
  return (lines, trails) => {
    const before = new Map(rows.map((row) => [row.key, row]));
    const next = rowsOf(lines, trails).map((row) => {
      const old = before.get(row.key);
      return old?.line === row.line && equal({ ...old, line: 0 }, { ...row, line: 0 }) ? old : row;
    });
    rows = sameList(rows, next);
    return rows;
  };
}
