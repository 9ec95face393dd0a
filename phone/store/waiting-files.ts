import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import { browserTable, type Table } from "../../src/renderer/app/surroundings/database.ts";
import { thisPage } from "../../src/renderer/app/surroundings/surroundings.ts";
import { wait } from "../../src/shared/clock.ts";

/** The files that wait in a composer or are on their way. They outlive the page, which the system may end. */
export interface WaitingFiles {
  /** By their ids. */
  readonly held: ReadonlyMap<string, Attachment>;
  add(files: readonly Attachment[]): void;
  /** Lets go of all others. */
  keepOnly(ids: ReadonlySet<string>): void;
}

/** So long the page waits for them. */
const patience = 3000;

/** Nearly always there are none, and then the page does not wait for a database. */
export async function openFiles(expected: boolean): Promise<WaitingFiles> {
  let opened: Table<Attachment> | undefined;
  const table = () => {
    opened ??= browserTable("waiting");
    return opened;
  };
  if (!expected) return keeperOf(new Map(), table);
  const read = table()
    .all()
    .catch(() => undefined);
  return keeperOf((await Promise.race([read, wait(thisPage.clock, patience)])) ?? new Map(), table);
}

/** They live as long as the page. */
export const noFiles = (): WaitingFiles => keeperOf(new Map());

function keeperOf(held: Map<string, Attachment>, table?: () => Table<Attachment>): WaitingFiles {
  /** On a full disk they live as long as the page, too. */
  const write = (changes: ReadonlyMap<string, Attachment | undefined>) => {
    if (changes.size > 0)
      table?.()
        .write(changes)
        .catch(() => {});
  };
  return {
    held,
    add(files) {
      const news = new Map(files.filter(({ id }) => !held.has(id)).map((file) => [file.id, file]));
      for (const [id, file] of news) held.set(id, file);
      write(news);
    },
    keepOnly(ids) {
      const gone = [...held.keys()].filter((id) => !ids.has(id));
      for (const id of gone) held.delete(id);
      write(new Map(gone.map((id) => [id, undefined])));
    },
  };
}
