import { type Raw, records, worded } from "../../../shared/read.ts";
import type { Table } from "../surroundings/database.ts";
import type { OutboxItem } from "./ops.ts";

/** Base64 by the file's id. */
export type FileTable = Pick<Table<string>, "read" | "write">;

/** The files that travel in their messages wait beside the outbox, as far as the disk has room for them. */
export function createOutboxFiles(table: FileTable) {
  let kept = new Map<string, string | undefined>();

  return {
    /** Keeps the files of these messages, and lets go of all that it kept before. */
    keep(items: readonly OutboxItem[]): void {
      const files = items.flatMap(({ attachments }) => attachments.filter(({ content }) => content));
      const wanted = new Map(files.map(({ id, content }) => [id, content]));
      const gone = [...kept].filter(([id]) => !wanted.has(id)).map(([id]) => [id, undefined] as const);
      const changes = new Map([...gone, ...[...wanted].filter(([id]) => !kept.has(id))]);
      kept = wanted;
      if (changes.size > 0) table.write(changes).catch(() => {});
    },

    /** Those that were kept for the messages of another window, each table by chat. */
    async of(tables: readonly Raw[]): Promise<ReadonlyMap<string, string | undefined>> {
      const items = tables.flatMap((chats) => Object.values(chats).flatMap((all) => records(all)));
      const files = items.flatMap(({ attachments }) => records(attachments));
      const ids = files.map(({ id }) => worded(id));
      return ids.length > 0 ? table.read(ids).catch(() => new Map()) : new Map();
    },
  };
}
