/*
 * Answers two commands on Obsidian vaults: one lists matching notes, the other returns the text of
 * one. Both pass through the same wrapper, which waits for the Bot's turn, reads the list of
 * vaults anew and hands it on with the parameters. A search gives paths relative to their vault,
 * and reading takes such a path back, with the vault's name to tell apart notes of the same path.
 * What can't be answered is thrown as a Failure with a code.
 */
import { open, readFile, realpath, stat } from "node:fs/promises";
import { basename, relative } from "node:path";
import { botOf, type Executor, Failure } from "../../../shared/calls.ts";
import { cut, type Raw, string } from "../../../shared/read.ts";
import { within } from "../../files/within.ts";
import { Turns } from "../../turns.ts";
import { bounded } from "../bounded.ts";
import { openLook } from "../look.ts";
import { obsidianConfig, obsidianVaults, pick, type Vault, walk } from "./vaults.ts";

interface Note {
  vault: string;
  path: string;
  title: string;
  modified: string;
  snippet: string;
}

/**
 * Larger files are left out of a search, but can still be read by path, as only their beginning is
 * loaded.
 */
const mostBytes = 2 * 1024 * 1024;
const mostText = 20_000;

/**
 * The ending is cut only in lower case: "a.md" becomes "a", while "BUDGET.MD" stays whole.
 */
const titleOf = (path: string) => basename(path, ".md");
const oneLine = (text: string) => text.replace(/\s+/g, " ").trim();

/** The notes of a vault that are small enough to be searched, the one changed last first. */
async function notesIn({ path }: Vault): Promise<{ file: string; changed: Date }[]> {
  const found = await Promise.all(
    (await walk(path)).map(async (file) => {
      // A file that is gone since the walk is dropped instead of failing the search.
      const status = await stat(file).catch(() => null);
      return status && status.size <= mostBytes ? [{ file, changed: status.mtime }] : [];
    }),
  );
  return found.flat().sort((a, b) => b.changed.getTime() - a.changed.getTime());
}

/** What stands around the first match; null when neither title nor text has one. */
async function match(file: string, query: string): Promise<string | null> {
  // Without a query every note matches, unread; the empty snippet differs from null, which means
  // no match.
  if (!query) return "";
  // A file that can't be read counts as empty, so its title may still match.
  const text = await readFile(file, "utf8").catch(() => "");
  const at = text.toLowerCase().indexOf(query);
  if (at >= 0) return oneLine(text.slice(Math.max(0, at - 60), at + 100));
  return titleOf(file).toLowerCase().includes(query) ? oneLine(text.slice(0, 160)) : null;
}

async function search(vaults: Vault[], { query, limit, vault: name }: Raw) {
  if (vaults.length === 0)
    throw new Failure("NO_VAULT", "这台 Mac 上没找到 Obsidian 的库（没装 Obsidian，或者还没打开过任何库）");
  const wanted = string(query).trim().toLowerCase();
  // The limit must be whole, because the loops stop on equality: no length would ever equal 2.5.
  const most = Math.trunc(bounded(limit, 1, 50, 20));
  const notes: Note[] = [];
  for (const vault of pick(vaults, name)) {
    // The break further down leaves only the inner loop; this one spares walking the next vault.
    if (notes.length === most) break;
    for (const { file, changed } of await notesIn(vault)) {
      const snippet = await match(file, wanted);
      if (snippet === null) continue;
      const path = relative(vault.path, file);
      notes.push({ vault: vault.name, path, title: titleOf(file), modified: changed.toISOString(), snippet });
      if (notes.length === most) break;
    }
  }
  return { notes, vaults: vaults.map((vault) => vault.name) };
}

/** The file of a note, links followed; null when there is none or it lies outside the vault. */
async function fileIn(root: string, path: string): Promise<string | null> {
  // The path is checked twice: as it was asked for, then as the real file behind any links. The
  // root must have its links resolved already, or a real file would not seem to lie below it.
  const target = within(root, path);
  const file = target && (await realpath(target).catch(missing));
  return file && within(root, file) && (await stat(file)).isFile() ? file : null;
}

/**
 * ENOTDIR comes from a path through a file, such as "a.md/x.md". Any other error, such as a denied
 * permission, ends the command instead of passing on to the next vault.
 */
function missing(error: NodeJS.ErrnoException): null {
  if (error.code === "ENOENT" || error.code === "ENOTDIR") return null;
  throw error;
}

/** The beginning of a file, long enough for all that is answered of it. */
async function beginning(path: string): Promise<string> {
  const file = await open(path);
  try {
    // UTF-8 needs at most four bytes a character, so 80,000 bytes hold more than 20,000 characters
    // of any longer file, and the caller can tell that it was cut. Only the bytes read are
    // decoded, or the buffer's zeros would end up in the text.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4 * mostText), 0, 4 * mostText, 0);
    return buffer.toString("utf8", 0, bytesRead);
  } finally {
    await file.close();
  }
}

async function read(vaults: Vault[], { path, vault: name }: Raw) {
  if (vaults.length === 0) throw new Failure("NO_VAULT", "这台 Mac 上没找到 Obsidian 的库");
  const wanted = string(path);
  if (!/\.md$/i.test(wanted)) throw new Failure("INVALID_INPUT", "path 要用 obsidian.search 返回的 .md 路径");
  // Without a name the first vault that has the path wins.
  for (const vault of pick(vaults, name)) {
    const root = await realpath(vault.path).catch(() => vault.path);
    const file = await fileIn(root, wanted);
    if (!file) continue;
    const text = await beginning(file);
    return {
      vault: vault.name,
      path: relative(root, file),
      title: titleOf(file),
      modified: (await stat(file)).mtime.toISOString(),
      text: cut(text, mostText),
      truncated: text.length > mostText,
    };
  }
  throw new Failure("NO_NOTE", "找不到这篇笔记，先用 obsidian.search 再找一次");
}

/** Finds and reads the notes of the person's Obsidian vaults; changes nothing. */
export function obsidianCommands(
  config = obsidianConfig,
): Record<"obsidian.search" | "obsidian.read", Executor> {
  const look = openLook(20_000);
  /** There is one look at a time: no Bot keeps it to itself. */
  const turns = new Turns();
  const looking =
    (see: (vaults: Vault[], params: Raw) => Promise<unknown>): Executor =>
    (params, sessionKey, _, going) =>
      turns.take(botOf(sessionKey), () => {
        // Checked once the turn has come, not when the call arrives, as time may pass between the
        // two.
        going?.checkStill();
        return look(() => see(obsidianVaults(config), params));
      });
  return { "obsidian.search": looking(search), "obsidian.read": looking(read) };
}
