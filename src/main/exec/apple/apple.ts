import { type Executor, Failure } from "../../../shared/calls.ts";
import type { destinationParameters } from "../../../shared/commands.ts";
import { cut, type Raw, record, string, text } from "../../../shared/read.ts";
import { isDay, timeOf } from "../../../shared/times.ts";
import { bounded } from "../bounded.ts";
import type { Jxa } from "./jxa.ts";
import * as scripts from "./scripts.ts";

const hour = 3_600_000;
const week = 7 * 24 * hour;
const mostText = 20_000;
const mostScanned = 2000;

/** A time that a Bot gave, in UTC. A day without a time begins where the person is. */
function iso(value: unknown, otherwise: number): string {
  const given = string(value).trim();
  const time = given ? timeOf(given) : otherwise;
  if (Number.isNaN(time)) throw new Failure("INVALID_INPUT", `时间不对：${given}`);
  return new Date(time).toISOString();
}

function titleOf({ title }: Raw): string {
  if (!string(title).trim()) throw new Failure("INVALID_INPUT", "title 要填");
  return string(title);
}

const most = (value: unknown, highest: number, usual: number) =>
  Math.trunc(bounded(value, 1, highest, usual));

const escaped = (line: string) =>
  line.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

const htmlOf = (title: string, body: string): string => {
  const lines = body ? body.split(/\r\n|\r|\n/) : [];
  return [`<h1>${escaped(title)}</h1>`, ...lines.map((line) => escaped(line) || "<br>")]
    .map((line) => `<div>${line}</div>`)
    .join("");
};

type Command =
  | "calendar.events"
  | "calendar.add"
  | "reminders.list"
  | "reminders.add"
  | "notes.search"
  | "notes.read"
  | "notes.add";

function commandsWith(jxa: Jxa, now: () => number) {
  return {
    async "calendar.events"({ startISO, endISO, limit }) {
      const [start, end] = [iso(startISO, now()), iso(endISO, now() + week)];
      const wanted = { start, end, limit: most(limit, 500, 50) };
      const found = await jxa(scripts.calendarEvents, wanted);
      if (!record(found).unasked) return found;
      // By itself, for a runner that can't ask may end with it.
      const asked = await jxa(scripts.askForCalendars, {}).then(
        () => true,
        () => false,
      );
      return jxa(scripts.calendarEvents, { ...wanted, asked });
    },
    "calendar.add"(params) {
      const title = titleOf(params);
      const start = iso(params.startISO, now());
      const [from, to] = [params.startISO, params.endISO].map((time) => string(time).trim());
      return jxa(scripts.calendarAdd, {
        title,
        start,
        end: iso(params.endISO, Date.parse(start) + hour),
        allDay: params.isAllDay === true || (isDay(from!) && isDay(to || from!)),
        location: string(params.location),
        notes: string(params.notes),
        place: string(params.calendarTitle),
      });
    },
    "reminders.list"({ status, limit }) {
      const completed = status === "all" ? null : status === "completed";
      return jxa(scripts.remindersList, { completed, limit: most(limit, 500, 50) });
    },
    "reminders.add"(params) {
      const title = titleOf(params);
      const due = string(params.dueISO).trim() ? iso(params.dueISO, 0) : null;
      const [notes, place] = [string(params.notes), string(params.listName)];
      const wholeDay = isDay(string(params.dueISO).trim());
      return jxa(scripts.remindersAdd, { title, due, wholeDay, notes, place });
    },
    "notes.search"({ query, limit }) {
      const wanted = text(query).toLowerCase();
      return jxa(scripts.notesSearch, { query: wanted, limit: most(limit, 50, 20), scan: mostScanned });
    },
    async "notes.read"({ id }) {
      if (!string(id).startsWith("x-coredata://"))
        throw new Failure("INVALID_INPUT", "id 要用 notes.search 返回的");
      try {
        return await jxa(scripts.notesRead, { id, most: mostText });
      } catch (error) {
        if (!(error as Error).message.includes("NO_NOTE")) throw error;
        throw new Failure("NO_NOTE", "找不到这条备忘录，可能被删了；先用 notes.search 再找一次");
      }
    },
    "notes.add"(params) {
      const title = cut(titleOf(params).trim(), 200);
      const html = htmlOf(title, cut(string(params.body), mostText));
      return jxa(scripts.notesAdd, { title, html, place: string(params.folder) });
    },
  } satisfies Record<Command, (params: Raw) => unknown>;
}

/** Calendar, Reminders and Notes, through the system's scripting. */
export function appleCommands(jxa: Jxa, now: () => number): Record<Command, Executor> {
  const executor =
    (command: Command): Executor =>
    (params, sessionKey, _, going) =>
      commandsWith((source, input) => jxa(source, input, { sessionKey, ...going }), now)[command](params);
  const names = Object.keys(commandsWith(jxa, now)) as Command[];
  return Object.fromEntries(names.map((name) => [name, executor(name)])) as Record<Command, Executor>;
}

/** The parameters of a call as they will be written, with the time that the person is to read. Fails for what can't be. */
export function entryParams(command: string, params: Raw, now: number): Raw {
  if (!Object.hasOwn(destinationNames, command)) return params;
  titleOf(params);
  if (command === "reminders.add") iso(params.dueISO, now);
  if (command !== "calendar.add") return params;
  iso(params.endISO, now);
  const start = iso(params.startISO, now);
  return string(params.startISO).trim() ? params : { ...params, startISO: start };
}

const destinationNames: Readonly<Record<keyof typeof destinationParameters, string>> = {
  "calendar.add": scripts.destinationNames.calendar,
  "reminders.add": scripts.destinationNames.list,
  "notes.add": scripts.destinationNames.folder,
};

/** Answers how the calendar, list or folder is called that a new entry really goes into; nothing where there is none. */
export const appleDestinations =
  (jxa: Jxa) =>
  async (command: keyof typeof destinationParameters, named: string): Promise<string> =>
    string(record(await jxa(destinationNames[command], { place: named })).place);
