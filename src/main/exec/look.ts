import type { Dirent } from "node:fs";
import { lstat, open, opendir, readFile, realpath, stat } from "node:fs/promises";
import { resolve } from "node:path";
import { setImmediate } from "node:timers/promises";

/** It can't be seen whole what a command would reach. The message says why. */
export class Unseen extends Error {}

/** The disk for one command: what it asks for twice is read once. */
export interface Disk {
  /** The path with its links followed; as it reads when nothing is there. */
  real(path: string): Promise<string>;
  /** What lies in a folder; nothing when it is none. */
  entries(folder: string): Promise<readonly Dirent[]>;
  /** What stands in a file; nothing when there is none. */
  content(path: string): Promise<Buffer>;
  /** The first letters of a file, however long it is. */
  beginning(path: string): Promise<string>;
  isFolder(path: string): Promise<boolean>;
  /** Also a link that leads nowhere. */
  isThere(path: string): Promise<boolean>;
}

const mostEntries = 50_000;
const mostBytes = 64 * 1024 * 1024;

export const tooMuch = "文件太多，看不全";
const noAnswer = "文件夹一直没打开，看不了里面";

/** Nothing is there, or nothing that a command could read either. Any other failure says nothing about the disk. */
const barred = new Set("ENOENT ENOTDIR EACCES EPERM ELOOP ENAMETOOLONG EINVAL".split(" "));

/**
 * A word of a command as the path that the system takes it for. Before ".." a link counts as the folder that it leads to,
 * so nothing is folded here.
 */
export const pathFrom = (folder: string, word: string): string =>
  word.startsWith("/") ? word : `${folder}/${word}`;

const once = <T>(read: (path: string) => Promise<T>): ((path: string) => Promise<T>) => {
  const known = new Map<string, Promise<T>>();
  return (path) => {
    const found = known.get(path) ?? read(path);
    known.set(path, found);
    return found;
  };
};

function openDisk(end: number): Disk {
  let seen = 0;

  const look = async <T>(read: () => Promise<T>, otherwise: T): Promise<T> => {
    if (performance.now() > end) throw new Unseen(tooMuch);
    try {
      return await read();
    } catch (error) {
      if (barred.has((error as NodeJS.ErrnoException).code ?? "")) return otherwise;
      throw error instanceof Unseen ? error : new Unseen(noAnswer);
    }
  };

  const listed = once(async (folder) => {
    const entries: Dirent[] = [];
    for await (const entry of await opendir(folder, { bufferSize: 256 })) {
      seen += 1;
      if (seen > mostEntries) throw new Unseen(tooMuch);
      entries.push(entry);
    }
    return entries;
  });

  return {
    real: once((path) => look(() => realpath(path), resolve(path))),
    // Whoever asks goes through all of them: the windows are served in between.
    entries: (folder) => look(() => setImmediate().then(() => listed(folder)), []),
    content: once((path) =>
      look(async () => {
        const about = await stat(path);
        if (about.isDirectory()) return Buffer.alloc(0);
        // What is no plain file may never end.
        if (!about.isFile() || about.size > mostBytes) throw new Unseen(tooMuch);
        return readFile(path);
      }, Buffer.alloc(0)),
    ),
    beginning: once((path) =>
      look(async () => {
        if (!(await stat(path)).isFile()) return "";
        const file = await open(path);
        try {
          return String((await file.read(Buffer.alloc(64), 0, 64, 0)).buffer);
        } finally {
          await file.close();
        }
      }, ""),
    ),
    isFolder: once((path) => look(async () => (await stat(path)).isDirectory(), false)),
    isThere: once((path) => look(async () => Boolean(await lstat(path)), false)),
  };
}

/** Looks at the disk for a Bot's call. Fails with `Unseen` when that takes too long. */
export type Look = <T>(see: (disk: Disk) => Promise<T>) => Promise<T>;

/** Node.js waits for its files even at the end. */
const endAnyway = () => process.kill(process.pid, "SIGKILL");

/** How much longer than one look a call waits for its turn. */
const patience = 5000;

/**
 * A folder may answer late, or never: a Mac first asks the person, and a server may be gone. So there is one look at a
 * time: whatever hangs, the rest of the application still reaches its files.
 */
export function openLook(ms = 1000): Look {
  /** What ends the wait of each call that looks or stands in line. */
  const line = new Set<() => void>();
  let last: Promise<unknown> = Promise.resolve();
  let hangs = false;

  function holdUp(over: Promise<unknown>): void {
    hangs = true;
    process.once("exit", endAnyway);
    void over.then(() => {
      hangs = false;
      process.off("exit", endAnyway);
    });
    for (const giveUp of line) giveUp();
  }

  return async (see) => {
    if (hangs) throw new Unseen(noAnswer);
    let giveUp = () => {};
    const late = new Promise<never>((_, fail) => {
      giveUp = () => fail(new Unseen(noAnswer));
    });
    let timer = setTimeout(giveUp, ms + patience);
    line.add(giveUp);
    const seen = last.then(() => {
      if (!line.has(giveUp)) throw new Unseen(noAnswer);
      clearTimeout(timer);
      timer = setTimeout(() => holdUp(over), ms + 200);
      return see(openDisk(performance.now() + ms));
    });
    const over = seen.catch(() => {});
    last = over;
    try {
      return await Promise.race([seen, late]);
    } finally {
      line.delete(giveUp);
      clearTimeout(timer);
    }
  };
}
