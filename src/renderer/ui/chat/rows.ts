import type { TrailEntry } from "../../../shared/records.ts";
import { answerTo, filledIn } from "../../app/model/answers.ts";
import { type BotLine, type ChatLine, keyOfLine, speakerOf, toldApart } from "../../app/model/lines.ts";
import { draftKey, sentDrafts } from "../../app/model/mail-drafts.ts";
import { isDrawn, isNews } from "../../app/model/roles.ts";
import type { ReplyPart } from "../../app/model/running-words.ts";
import { equal, sameList } from "../../app/model/same.ts";
import { kept } from "../../app/surroundings/kept.ts";

/** A line with what its place in the chat adds; never changed, only replaced. */
export interface Row {
  line: ChatLine;
  /** Names the row; the same before and after the gateway has given a sent message its own id. */
  key: string;
  /** Space above, in pixels. */
  gap: number;
  /** The time that stands above the line. */
  stamp?: number;
  /** What the person had not seen begins here. */
  news?: true;
  /** Begins or ends what one speaker said in a row. */
  starts: boolean;
  ends: boolean;
  /** What this computer did for the Bot before the next line. */
  trails?: readonly TrailEntry[];
  /** The person may act on it now: answer a question, use a card, take a change back. */
  open?: true;
  /** The reply that used a device here has ended, and nothing tells any more what came of it. */
  over?: true;
  /** The text that answered a question, a form or a card. */
  answer?: string;
  /** Threads began with this message. */
  threaded?: true;
  /** The Bot is looking into what this message asks for. */
  looking?: true;
  /** Said by a reply in progress, which may go on or has said more since; no line of the chat holds it yet. */
  running?: "grows" | "stands";
}

export interface Setting {
  hidden?: readonly string[];
  /** The last line that the person had seen when they came to the chat, or "start". */
  seen?: string;
  /** Those of this chat, oldest first. */
  trails?: readonly TrailEntry[];
  /** The lines with which threads began. */
  threaded?: ReadonlySet<string>;
  /** A reply is in progress. */
  busy?: boolean;
  /** In a room: the members who are at it. The others can be answered meanwhile. */
  workers?: readonly string[];
  /** It uses tools. */
  looking?: boolean;
  /** By line: the key under which its words stood already. */
  keys?: ReadonlyMap<string, string>;
}

const pauseMs = 15 * 60_000;

const sideOf = ({ role }: ChatLine) => (role === "user" || role === "bot" ? role : "other");

export function gapBetween(above: ChatLine | undefined, line: ChatLine): number {
  if (!above) return 0;
  const side = sideOf(line);
  if (side === "other" || side !== sideOf(above)) return 16;
  if (line.role !== "bot") return 4;
  return speakerOf(above) !== line.speaker || line.text === "" ? 12 : 4;
}

/** For each line its time, where that stands far from the time before or on another day. */
function stampsOf(lines: readonly ChatLine[]): (number | undefined)[] {
  let last = Number.NEGATIVE_INFINITY;
  let day = { from: 0, to: 0 };
  return lines.map(({ at }) => {
    if (!at) return undefined;
    const sameDay = at >= day.from && at < day.to;
    if (!sameDay) day = { from: new Date(at).setHours(0, 0, 0, 0), to: new Date(at).setHours(24, 0, 0, 0) };
    const apart = !sameDay || at - last >= pauseMs;
    last = at;
    return apart ? at : undefined;
  });
}

/** The first line of a Bot behind the one last seen; the very first line needs no mark. */
function newsIn(lines: readonly ChatLine[], drawn: readonly ChatLine[], seen?: string): ChatLine | undefined {
  const last = seen === undefined || seen === "start" ? -1 : lines.findLastIndex(({ id }) => id === seen);
  if (seen === undefined || (last < 0 && seen !== "start")) return undefined;
  const shown = new Set(drawn);
  const first = lines.slice(last + 1).find((line) => isNews(line) && shown.has(line));
  return first === drawn[0] ? undefined : first;
}

/** By line: the entries from its time up to that of the next line that has one. */
function trailsIn(lines: readonly ChatLine[], trails: readonly TrailEntry[]): Map<ChatLine, TrailEntry[]> {
  const found = new Map<ChatLine, TrailEntry[]>();
  const timed = trails.length > 0 ? lines.filter(({ at }) => at) : [];
  for (const entry of trails) {
    const line = timed.findLast(({ at }) => at! <= entry.at);
    const told = entry.category !== "screen" || entry.outcome === "missed";
    if (line && told) found.set(line, [...(found.get(line) ?? []), entry]);
  }
  return found;
}

/**
 * What the person can still act on: cards, the last question and the last form of each Bot that is not at work, and a
 * notice that nothing followed.
 */
function openIn(lines: readonly ChatLine[], { busy, workers }: Setting): Set<ChatLine> {
  const open = new Set<ChatLine>();
  const passed = new Set<string>();
  const isLast = (name: string) => !passed.has(name) && passed.add(name);
  for (const line of lines.toReversed()) {
    const { role } = line;
    const speaker = speakerOf(line);
    const counts =
      role === "card" ||
      ((role === "ask" || role === "form") && isLast(`${role} ${speaker}`)) ||
      ((role === "notice" || role === "user") && isLast("notice") && role === "notice");
    const atWork = workers && speaker !== undefined ? workers.includes(speaker) : busy;
    if (counts && !atWork) open.add(line);
  }
  return open;
}

function answersIn(drawn: readonly ChatLine[], all: readonly ChatLine[]): Map<ChatLine, string> {
  // A draft stays sent, also when the person has deleted the words that sent it.
  const answers = sentDrafts(all, (card) => kept.getItem(draftKey(card)) !== null);
  /** Since the line at hand, the latest first; what did not get through answers nothing. */
  const said = new Set<string>();
  let next: string | undefined;
  /** In a room each member's own transcript tells what answered it, but for what is on the way. */
  const onWay = new Map<string, string>();
  for (const line of drawn.toReversed()) {
    if (line.role === "user" && line.send?.state !== "failed") {
      next = line.text;
      if (line.to !== undefined) onWay.set(line.to, line.text);
      said.delete(next.trim());
      said.add(next.trim());
    }
    const speaker = speakerOf(line);
    const reply = speaker === undefined ? next : onWay.get(speaker);
    const answer =
      line.role === "ask"
        ? (line.answer ?? reply)
        : line.role === "form"
          ? (filledIn(line.form, said) ?? reply)
          : line.role === "card"
            ? answerTo(line.card, said)
            : undefined;
    if (answer !== undefined) answers.set(line, answer);
  }
  return answers;
}

function sameRow(one: Row, other: Row): boolean {
  const names = Object.keys(one) as (keyof Row)[];
  return (
    names.length === Object.keys(other).length &&
    names.every((name) =>
      name === "trails"
        ? one.trails!.length === other.trails?.length && one.trails!.every((e, i) => e === other.trails![i])
        : one[name] === other[name],
    )
  );
}

/** Turns a chat's lines into rows, time and again; a row that says what it said before keeps its identity. */
export function createRows(): (lines: readonly ChatLine[], setting: Setting) => Row[] {
  let rows: Row[] = [];
  /** Device lines whose reply has ended: the next one changes nothing about them. */
  const over = new Set<string>();

  return (lines, setting) => {
    const { hidden, seen, trails = [], threaded, busy, looking, keys } = setting;
    const away = new Set(hidden);
    const drawn = lines.filter((line) => isDrawn(line) && !away.has(line.id));

    const stamps = stampsOf(drawn);
    const news = newsIn(lines, drawn, seen);
    const trailsOf = trailsIn(drawn, trails);
    const open = openIn(drawn, setting);
    const answers = answersIn(drawn, lines);
    const asked = looking ? drawn.findLast(({ role }) => role === "user") : undefined;

    const before = new Map(rows.map((row) => [row.key, row]));
    const ownKey = toldApart();
    const next = drawn.map((line, index): Row => {
      const [above, below] = [drawn[index - 1], drawn[index + 1]];
      const speaker = speakerOf(line);
      const stamp = stamps[index];
      const row: Row = {
        line,
        key: ownKey(keys?.get(line.id) ?? keyOfLine(line)),
        gap: stamp === undefined ? gapBetween(above, line) : 0,
        starts: !speaker || !above || speakerOf(above) !== speaker || stamp !== undefined,
        ends: !speaker || !below || speakerOf(below) !== speaker || stamps[index + 1] !== undefined,
      };
      if (stamp !== undefined) row.stamp = stamp;
      if (line === news) row.news = true;
      if (trailsOf.has(line)) row.trails = trailsOf.get(line);
      if (open.has(line)) row.open = true;
      if (line.role === "device" && line.use.state === "running") {
        if (!busy) over.add(line.id);
        if (over.has(line.id)) row.over = true;
      }
      if (answers.has(line)) row.answer = answers.get(line);
      if (threaded?.has(line.id)) row.threaded = true;
      if (line === asked) row.looking = true;
      const old = before.get(row.key);
      return old && sameRow(old, row) ? old : row;
    });
    rows = sameList(rows, next);
    return rows;
  };
}

/** Turns what a running reply has said into the rows below the last line. */
export function createRunningRows(): (texts: readonly ReplyPart[], above?: ChatLine) => Row[] {
  let rows: Row[] = [];

  return (texts, above) => {
    const next = texts.map(({ key, words, grows }, index): Row => {
      const line: BotLine = { id: key, role: "bot", text: words, files: [] };
      const gap = gapBetween(index === 0 ? above : line, line);
      const running = grows ? "grows" : "stands";
      const row: Row = { line, key, gap, starts: true, ends: true, running };
      return equal(rows[index], row) ? rows[index]! : row;
    });
    rows = sameList(rows, next);
    return rows;
  };
}
