import { readFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { isFolder, list } from "./secret.ts";

const read = (path: string, encoding: BufferEncoding = "utf8"): string => {
  try {
    return readFileSync(path, encoding);
  } catch {
    return "";
  }
};

/** Sections of a repository's settings that name programs for its files, or settings elsewhere; a line may hold several. */
const programs = /\[\s*(filter|include|diff\s*[."])/i;

/** How an index marks a repository within the repository, whose own settings count when git looks for changes. */
const nested = "\0\0\xe0\0";

const holdsOthers = (own: string): boolean =>
  list(own).some(
    ({ name }) => /^(shared)?index/.test(name) && read(join(own, name), "latin1").includes(nested),
  );

/** The repository around a folder has git run programs of its own choice, even while it only reads. */
export function runsPrograms(folder: string): boolean {
  const entry = join(folder, ".git");
  const pointer = read(entry);
  if (pointer || isFolder(entry)) {
    const own = pointer ? resolve(folder, pointer.replace(/^gitdir:/, "").trim()) : entry;
    const shared = resolve(own, read(join(own, "commondir")).trim());
    const settings = [join(shared, "config"), join(own, "config.worktree")];
    return settings.some((path) => programs.test(read(path))) || holdsOthers(own);
  }
  const above = dirname(folder);
  return above !== folder && runsPrograms(above);
}
