import { readFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { isFolder } from "./secret.ts";

const read = (path: string): string => {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
};

/** Sections of a repository's settings that name programs for its files, or settings elsewhere. */
const programs = /^\s*\[\s*(filter|include|diff\s*[."])/im;

/** The repository around a folder has git run programs of its own choice, even while it only reads. */
export function runsPrograms(folder: string): boolean {
  const entry = join(folder, ".git");
  const pointer = read(entry);
  if (pointer || isFolder(entry)) {
    const own = pointer ? resolve(folder, pointer.replace(/^gitdir:/, "").trim()) : entry;
    const shared = resolve(own, read(join(own, "commondir")).trim());
    return [join(shared, "config"), join(own, "config.worktree")].some((path) => programs.test(read(path)));
  }
  const above = dirname(folder);
  return above !== folder && runsPrograms(above);
}
