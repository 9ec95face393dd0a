import { isAbsolute, relative, resolve, sep } from "node:path";

/** The full path of a path inside the root; null for the root itself and all outside it. */
export function within(root: string, path: string): string | null {
  const full = resolve(root, path);
  const way = relative(resolve(root), full);
  return way === "" || way.split(sep)[0] === ".." || isAbsolute(way) ? null : full;
}
