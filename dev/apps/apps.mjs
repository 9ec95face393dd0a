// The objects of Calendar, Reminders and Notes as the system's scripting shows them: each a record of its properties,
// a list holding objects. An event with `days` comes again after so many, which only the system's own library knows;
// Calendar's `leave` says whether the person lets that be read: "none" that nobody was asked, "absent" that there is no
// library; `answer` is what becomes of the question.
import { createContext, runInContext } from "node:vm";

/** What stands on a new Mac. */
export const fresh = {
  Calendar: { calendars: ["家庭", "工作"].map((name) => ({ name, writable: true, events: [] })) },
  Reminders: { lists: [{ name: "提醒", reminders: [] }] },
  Notes: { accounts: [{ name: "iCloud", folders: [{ name: "备忘录", notes: [] }] }] },
};

/** The applications that a JSON text describes. */
export const appsIn = (text) =>
  JSON.parse(text, (key, value) => (/Date$/.test(key) && value ? new Date(value) : value));

const meets = (item, wanted) =>
  Object.entries(wanted).every(([key, value]) => {
    if (key === "_and") return value.every((one) => meets(item, one));
    if (value._greaterThan) return item[key] > value._greaterThan;
    if (value._lessThan) return item[key] < value._lessThan;
    return item[key] === value;
  });

/** A property is read by calling it, as if every object were far away. */
const object = (item, container) =>
  new Proxy(() => object(item, container), {
    get(_, key) {
      if (key === "container") return () => container;
      if (item === undefined || !(key in item)) throw new Error("Can't get object. (-1728)");
      if (item[key]?.locked) throw new Error("Can't get object. (-1728)");
      return Array.isArray(item[key]) ? elements(item[key], object(item, container)) : () => item[key];
    },
  });

const elements = (items, container) =>
  new Proxy(() => items.map((item) => object(item, container)), {
    get(_, key) {
      if (key === "properties") return () => items;
      if (key === "push") return (item) => items.push(item);
      if (key === "whose")
        return (wanted) =>
          elements(
            items.filter((item) => meets(item, wanted)),
            container,
          );
      if (key === "byId")
        return (id) =>
          object(
            items.find((item) => item.id === id),
            container,
          );
      return () => items.map((item) => item[key] ?? null);
    },
  });

const made = (properties) => properties;

const day = 24 * 3_600_000;

/** The system's library of events, as far as a script reaches it: every day of a series is an event of its own. */
function eventKit(calendar) {
  const { calendars } = calendar;
  const states = { none: 0, refused: 2, granted: 3 };
  const time = (date) => ({ timeIntervalSince1970: date.getTime() / 1000 });
  const occurrences = ({ startDate, endDate = startDate, days, ...rest }, { name }, [from, to]) => {
    const found = [];
    const lasts = endDate - startDate;
    for (let at = startDate.getTime(); at < to; at += days * day) {
      const about = { title: rest.summary, isAllDay: rest.alldayEvent, location: rest.location };
      const span = { startDate: time(new Date(at)), endDate: time(new Date(at + lasts)) };
      if (at + lasts >= from) found.push({ ...about, ...span, calendar: { title: name } });
      if (!days) break;
    }
    return found;
  };
  const store = {
    requestFullAccessToEventsWithCompletion(answered) {
      if (calendar.answer === "crash" || typeof answered !== "function")
        throw new Error("Segmentation fault");
      calendar.leave = calendar.answer ?? "granted";
    },
    predicateForEventsWithStartDateEndDateCalendars: (...span) =>
      span.slice(0, 2).map(({ timeIntervalSince1970 }) => timeIntervalSince1970 * 1000),
    eventsMatchingPredicate: (span) =>
      calendars.flatMap((calendar) =>
        calendar.events.locked ? [] : calendar.events.flatMap((event) => occurrences(event, calendar, span)),
      ),
  };
  return Object.assign(() => null, {
    EKEventStore: {
      authorizationStatusForEntityType: () => states[calendar.leave ?? "granted"],
      alloc: { init: store },
    },
    NSDate: {
      dateWithTimeIntervalSince1970: (seconds) => time(new Date(seconds * 1000)),
      dateWithTimeIntervalSinceNow: (seconds) => time(new Date(Date.now() + seconds * 1000)),
    },
    NSRunLoop: { currentRunLoop: { runUntilDate() {} } },
  });
}

/** What lies on the screen: an application's place among those that are open is its number, the first is in front. */
const windowsOf = (open = [{ bundleIdentifier: "com.alibaba.DingTalkMac", localizedName: "钉钉" }]) => ({
  NSWorkspace: { sharedWorkspace: { frontmostApplication: open[0] } },
  NSRunningApplication: { runningApplicationWithProcessIdentifier: (number) => open[number] },
  CGWindowListCopyWindowInfo: () =>
    open.map(({ layer = 0 }, number) => ({ kCGWindowLayer: layer, kCGWindowOwnerPID: number })),
});

/** Runs a script for the scripting runner on these applications; what it adds stays in them. */
export function runScript(source, argument, apps) {
  function application(name) {
    const { accounts = [], ...rest } = apps[name];
    const folders = accounts.flatMap((account) => account.folders);
    const notes = folders.flatMap((one) => one.notes.map((note) => object(note, object(one))));
    const own = {
      Event: made,
      Reminder: made,
      Note: ({ body }) => ({
        id: "x-coredata://new",
        body,
        name: body,
        plaintext: body,
        modificationDate: new Date(),
      }),
      defaultList: () => object(rest.lists[0]),
      defaultAccount: () => ({ defaultFolder: () => object(folders[0]) }),
      folders: elements(folders),
      notes: new Proxy(() => notes, {
        get: (_, key) =>
          key === "byId"
            ? (id) => notes.find((note) => note.id() === id) ?? object(undefined)
            : () => notes.map((note) => note[key]()),
      }),
    };
    return new Proxy(own, { get: (_, key) => own[key] ?? elements(rest[key]) });
  }
  const system = {
    Application: application,
    ObjC: {
      import() {},
      unwrap: (value) => value,
      deepUnwrap: (value) => value,
      castRefToObject: (value) => value,
    },
    $: Object.assign(
      apps.Calendar && apps.Calendar.leave !== "absent" ? eventKit(apps.Calendar) : {},
      windowsOf(apps.open),
    ),
  };
  return runInContext(`${source}\nrun`, createContext(system))([argument]);
}
