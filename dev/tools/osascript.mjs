#!/usr/bin/env node
// osascript -l JavaScript -e <source> <argument>
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createContext, runInContext } from "node:vm";
import { args, fail, folder, midway } from "./play.mjs";

// The applications' objects by name, each a record of its properties; a list holds objects. Kept beside the tool.
const kept = join(folder, "apps.json");
const empty = {
  Calendar: { calendars: [{ name: "家庭", writable: true, events: [] }] },
  Reminders: { lists: [{ name: "提醒", reminders: [] }] },
  Notes: { accounts: [{ name: "iCloud", folders: [{ name: "备忘录", notes: [] }] }] },
};
const revive = (key, value) => (/Date$/.test(key) && value ? new Date(value) : value);
const apps = existsSync(kept) ? JSON.parse(readFileSync(kept, "utf8"), revive) : empty;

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

function Application(name) {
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
    notes: Object.assign(() => notes, {
      byId: (id) => notes.find((note) => note.id() === id) ?? object(undefined),
    }),
  };
  return new Proxy(own, { get: (_, key) => own[key] ?? elements(rest[key]) });
}

await midway();
const [, , , source, argument] = args;
try {
  const context = createContext({ Application });
  const answer = runInContext(`${source}\nrun`, context)([argument]);
  writeFileSync(kept, JSON.stringify(apps));
  process.stdout.write(`${answer}\n`);
} catch (error) {
  fail(`execution error: Error: ${error} (-2700)`);
}
