import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { deserialize, serialize } from "node:v8";
import type { Memory } from "../../src/renderer/demo/world/realm.ts";
import type { InboundFiles } from "./uploads.ts";

const pause = 1000;

interface Remembered {
  world: Memory;
  uploads: InboundFiles;
}

/** What a server remembers, in a file, so that the next one goes on from there. */
export interface MemoryFile {
  before?: Remembered;
  /** Something may have changed: it is written soon. */
  changed(remember: () => Remembered): void;
  /** Writes what has yet to be written. */
  close(): void;
}

export function openMemory(file: string): MemoryFile {
  let due: (() => Remembered) | null = null;
  let timer: NodeJS.Timeout | undefined;
  let written = Buffer.of();

  function write(): void {
    clearTimeout(timer);
    timer = undefined;
    const bytes = due && serialize(due());
    due = null;
    if (!bytes || bytes.equals(written)) return;
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(`${file}.tmp`, bytes, { mode: 0o600 });
    renameSync(`${file}.tmp`, file);
    written = bytes;
  }

  return {
    before: read(file),
    changed(remember) {
      due = remember;
      timer ??= setTimeout(write, pause);
    },
    close: write,
  };
}

function read(file: string): Remembered | undefined {
  try {
    return deserialize(readFileSync(file));
  } catch (error) {
    const missing = (error as NodeJS.ErrnoException).code === "ENOENT";
    if (!missing) renameSync(file, `${file}.unreadable-${Date.now()}`);
    return undefined;
  }
}
