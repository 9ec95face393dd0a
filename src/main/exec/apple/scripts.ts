// What runs inside the system's own scripting runner. Each script gets its input as JSON, never as part of its text,
// and prints its answer as JSON.

const script = (body: string) => `
const iso = (date) => (date ? date.toISOString() : null);
const tried = (read, otherwise) => { try { return read(); } catch { return otherwise; } };
const named = (elements, name, usual) =>
  name && (!usual || usual.name() !== name) ? elements().find((one) => one.name() === name) || usual : usual;
function run([json]) {
  const input = JSON.parse(json);
  const answer = () => {${body}};
  return JSON.stringify(answer());
}`;

/** What an entry goes into: what has the name that was given, else the usual one. */
const into = {
  calendar: `
  const app = Application("Calendar");
  const place = named(app.calendars, input.place, app.calendars().find((one) => one.writable()));`,
  list: `
  const app = Application("Reminders");
  const place = named(app.lists, input.place, app.defaultList());`,
  folder: `
  const app = Application("Notes");
  const place = named(app.folders, input.place, app.defaultAccount().defaultFolder());`,
};

const nameOf = (place: string) =>
  script(`${place}
  return { place: place ? place.name() : "" };`);

/** What the place is called that an entry will go into. */
export const destinationNames = {
  calendar: nameOf(into.calendar),
  list: nameOf(into.list),
  folder: nameOf(into.folder),
};

/** The application that lies in front, or else behind this one's windows. */
export const appInFront = script(`
  ObjC.import("AppKit");
  ObjC.import("CoreGraphics");
  const about = (app) => ({
    id: ObjC.unwrap(app.bundleIdentifier) || "",
    name: ObjC.unwrap(app.localizedName) || "",
    ours: app.processIdentifier === input.pid,
  });
  const isOther = ({ id, name, ours }) => id !== "" && !ours && !/halvex/i.test(id + name);
  const first = about($.NSWorkspace.sharedWorkspace.frontmostApplication);
  if (isOther(first)) return first;
  const shown = $.CGWindowListCopyWindowInfo($.kCGWindowListOptionOnScreenOnly, $.kCGNullWindowID);
  for (const { kCGWindowLayer, kCGWindowOwnerPID } of ObjC.deepUnwrap(ObjC.castRefToObject(shown))) {
    if (kCGWindowLayer !== 0) continue;
    const owner = () => about($.NSRunningApplication.runningApplicationWithProcessIdentifier(kCGWindowOwnerPID));
    const next = tried(owner, { id: "" });
    if (isOther(next)) return next;
  }
  return {};`);

/** 0 while the person was never asked, 3 once they have agreed. */
const mayRead = `const mayRead = () => Number($.EKEventStore.authorizationStatusForEntityType(0));`;

/** Has the system ask for the calendars, and waits for the answer. */
export const askForCalendars = script(`
  ObjC.import("EventKit");
  ${mayRead}
  const store = $.EKEventStore.alloc.init;
  const answered = () => {};
  if (store.requestFullAccessToEventsWithCompletion) store.requestFullAccessToEventsWithCompletion(answered);
  else store.requestAccessToEntityTypeCompletion(0, answered);
  for (let tenths = 0; tenths < 500 && mayRead() === 0; tenths++)
    $.NSRunLoop.currentRunLoop.runUntilDate($.NSDate.dateWithTimeIntervalSinceNow(0.1));
  return {};`);

/**
 * The system's own library of events knows each day of a series. The application's scripting, for where the library
 * can't be had, knows only the first, and answers late. `asked` says whether the person was asked; without it the
 * answer may be that they must be.
 */
export const calendarEvents = script(`
  const [from, to] = [new Date(input.start), new Date(input.end)];
  const text = (value) => ObjC.unwrap(value) || "";
  const dayOf = (date) => new Date(date.timeIntervalSince1970 * 1000);

  function ofLibrary() {
    const store = $.EKEventStore.alloc.init;
    const [start, end] = [from, to].map((day) => $.NSDate.dateWithTimeIntervalSince1970(day.getTime() / 1000));
    const span = store.predicateForEventsWithStartDateEndDateCalendars(start, end, $());
    return (ObjC.unwrap(store.eventsMatchingPredicate(span)) || []).map((event) => ({
      title: text(event.title),
      start: dayOf(event.startDate),
      end: dayOf(event.endDate),
      allDay: Boolean(event.isAllDay),
      location: text(event.location),
      calendar: text(event.calendar.title),
    }));
  }

  function ofApplication() {
    const calendars = Application("Calendar").calendars();
    const span = { _and: [{ startDate: { _greaterThan: from } }, { startDate: { _lessThan: to } }] };
    let failure;
    const read = calendars.flatMap((calendar) => {
      try {
        const name = calendar.name();
        const events = calendar.events.whose(span).properties().map((event) => ({
          title: event.summary,
          start: event.startDate,
          end: event.endDate,
          allDay: event.alldayEvent,
          location: event.location || "",
          calendar: name,
        }));
        return [events];
      } catch (error) {
        failure = error;
        return [];
      }
    });
    if (failure && read.length === 0) throw failure;
    return read.flat();
  }

  ${mayRead}
  const leave = tried(() => {
    ObjC.import("EventKit");
    return mayRead();
  }, null);
  if (leave === 0 && input.asked === undefined) return { unasked: true };
  const open = leave === 3;
  if (leave === 0 ? input.asked : leave !== null && !open) throw new Error("not authorized");
  const events = ((open && tried(ofLibrary, null)) || ofApplication())
    .filter(({ start }) => start > from && start < to)
    .sort((a, b) => a.start - b.start)
    .slice(0, input.limit);
  return { events: events.map((event) => ({ ...event, start: iso(event.start), end: iso(event.end) })) };`);

export const calendarAdd = script(`${into.calendar}
  if (!place) throw new Error("没有可写的日历");
  place.events.push(app.Event({
    summary: input.title,
    startDate: new Date(input.start),
    endDate: new Date(input.end),
    alldayEvent: input.allDay,
    location: input.location,
    description: input.notes,
  }));
  return { created: true, calendar: place.name(), title: input.title, start: input.start, end: input.end };`);

export const remindersList = script(`
  const reminders = [];
  for (const list of Application("Reminders").lists()) {
    if (reminders.length >= input.limit) break;
    reminders.push(...tried(() => {
      const all = list.reminders;
      const [names, done, due, notes] = [all.name(), all.completed(), all.dueDate(), all.body()];
      const name = list.name();
      return names.map((title, at) => ({
        title,
        due: tried(() => iso(due[at]), null),
        notes: notes[at] || "",
        completed: done[at],
        list: name,
      })).filter(({ completed }) => input.completed === null || completed === input.completed);
    }, []));
  }
  return { reminders: reminders.slice(0, input.limit) };`);

export const remindersAdd = script(`${into.list}
  const due = input.due ? { [input.wholeDay ? "alldayDueDate" : "dueDate"]: new Date(input.due) } : {};
  place.reminders.push(app.Reminder({ name: input.title, body: input.notes, ...due }));
  return { created: true, list: place.name(), title: input.title, due: input.due };`);

export const notesSearch = script(`
  const app = Application("Notes");
  const all = app.notes();
  const scanned = Math.min(all.length, input.scan);
  // Asked for all at once; where one note refuses, as a locked one may, each is asked by itself.
  const reader = (property) => {
    const values = input.query ? tried(() => app.notes[property](), []) : [];
    return (at) => (values.length === all.length ? values[at] : all[at][property]());
  };
  const [titleAt, textAt] = [reader("name"), reader("plaintext")];
  const notes = [];
  for (let at = 0; at < scanned && notes.length < input.limit; at++) tried(() => {
    const note = all[at];
    const [title, text] = [titleAt(at), textAt(at)];
    if (input.query && !(title + "\\n" + text).toLowerCase().includes(input.query)) return;
    notes.push({
      id: note.id(),
      title,
      folder: tried(() => note.container().name(), ""),
      modified: tried(() => iso(note.modificationDate()), null),
      snippet: text.replace(/\\s+/g, " ").slice(0, 160),
    });
  });
  return { notes, scanned, total: all.length };`);

export const notesRead = script(`
  const note = Application("Notes").notes.byId(input.id);
  const title = tried(() => note.name(), null);
  if (title === null) throw new Error("NO_NOTE");
  const text = note.plaintext();
  return {
    id: input.id,
    title,
    folder: tried(() => note.container().name(), ""),
    modified: iso(note.modificationDate()),
    text: text.slice(0, input.most),
    truncated: text.length > input.most,
  };`);

export const notesAdd = script(`${into.folder}
  place.notes.push(app.Note({ body: input.html }));
  return { created: true, folder: place.name(), title: input.title };`);
