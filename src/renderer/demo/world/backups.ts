import type { Memory, Realm } from "./realm.ts";
import { day, minute } from "./seeds/names.ts";
import { newSession, type Session } from "./sessions.ts";

/** What a backup takes along of the chats and the Bots. */
type Kept = Pick<Memory, "bots" | "sessions"> & { chats: Memory["marks"]["chats"] };

interface Backup {
  id: string;
  kind: "latest" | "previous" | "daily" | "undo";
  savedAt: number;
  kept: Kept;
}

const every = 10 * minute;
const keep = { daily: 7, undo: 3 };

const emptied = { hidden: {}, pins: {} };

/** So the chats stood at that time, as far as their messages tell. */
function until({ sessions, ...rest }: Kept, time: number): Kept {
  const then = [...sessions].flatMap(([key, session]): [string, Session][] => {
    // What tools answered bears no time of its own.
    const later = session.messages.findIndex(({ timestamp = 0 }) => timestamp > time);
    const messages = later < 0 ? session.messages : session.messages.slice(0, later);
    if (messages.length === 0 && session.messages.length > 0 && !key.endsWith(":main")) return [];
    return [[key, { ...session, messages, updatedAt: Math.min(session.updatedAt, time) }]];
  });
  return { ...rest, sessions: new Map(then) };
}

/** The backups of the cloud computer, to which all chats and Bots can be taken back. */
export function createBackups(realm: Realm) {
  const { clock, sessions, marks } = realm;

  function now(): Kept {
    const idle = [...sessions].map(([key, session]): [string, Session] => [key, { ...session, runs: [] }]);
    return structuredClone({ bots: realm.bots, sessions: new Map(idle), chats: marks.chats });
  }

  const began = clock.now();
  const first = now();
  const early = (id: string, kind: Backup["kind"], age: number): Backup => ({
    id,
    kind,
    savedAt: began - age,
    kept: until(first, began - age),
  });
  let latest = early("latest", "latest", 0);
  let previous = early("previous", "previous", every);
  const daily = [day, 2 * day].map((age) =>
    early(`daily/${new Date(began - age).toISOString().slice(0, 10)}`, "daily", age),
  );
  let undo: Backup[] = [];

  function save(): void {
    previous = { ...latest, id: "previous", kind: "previous" };
    latest = { ...latest, savedAt: clock.now(), kept: now() };
    realm.later(every, save);
  }
  realm.later(every, save);

  const all = () => [latest, previous, ...undo, ...daily];

  return {
    list: () => ({
      backups: all().map(({ id, kind, savedAt, kept }) => ({
        id,
        kind,
        savedAt,
        size: JSON.stringify([...kept.sessions]).length,
      })),
      keep,
    }),

    /** False when there is none of that id. */
    restore(id: string): boolean {
      const backup = all().find((one) => one.id === id);
      if (!backup) return false;
      const time = clock.now();
      undo = [{ id: `undo/${time}`, kind: "undo" as const, savedAt: time, kept: now() }, ...undo];
      undo = undo.slice(0, keep.undo);
      for (const { runs } of sessions.values()) for (const run of runs) run.cancel();

      const { bots, sessions: then, chats } = structuredClone(backup.kept);
      realm.bots = bots;
      const before = new Map(sessions);
      sessions.clear();
      for (const [key, session] of then) {
        // Clients know later messages: no new one may bear the id of one of those.
        const { count = 0, epoch = 0 } = before.get(key) ?? {};
        const later = { count: Math.max(count, session.count), epoch: Math.max(epoch, session.epoch) + 1 };
        sessions.set(key, newSession(key, session.updatedAt, { ...session, ...later }));
      }
      marks.rev += 1;
      for (const chat of new Set([...marks.chats.keys(), ...chats.keys()]))
        marks.chats.set(chat, { rev: marks.rev, entry: chats.get(chat)?.entry ?? emptied });
      latest = { ...latest, savedAt: time, kept: now() };
      return true;
    },
  };
}
