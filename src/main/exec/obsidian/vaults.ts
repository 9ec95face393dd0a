import { existsSync, readFileSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, join } from "node:path";
import { Failure } from "../../../shared/calls.ts";
import { record, string } from "../../../shared/read.ts";

export interface Vault {
  name: string;
  path: string;
}

export const obsidianConfig = join(homedir(), "Library/Application Support/obsidian/obsidian.json");

/** The vaults that Obsidian has opened on this computer and that are still there. */
export function obsidianVaults(config: string): Vault[] {
  let listed: unknown;
  try {
    listed = record(JSON.parse(readFileSync(config, "utf8"))).vaults;
  } catch {
    return [];
  }
  return Object.values(record(listed))
    .map((vault) => string(record(vault).path))
    .filter((path) => path && existsSync(path))
    .map((path) => ({ name: basename(path), path }));
}

/** The vaults of that name; all of them without one. */
export function pick(vaults: Vault[], name: unknown): Vault[] {
  const wanted = string(name).trim();
  const picked = wanted ? vaults.filter((vault) => vault.name === wanted) : vaults;
  if (picked.length > 0) return picked;
  const names = vaults.map((vault) => vault.name).join("、");
  throw new Failure("NO_VAULT", `没有叫「${wanted}」的 Obsidian 库，有这些：${names}`);
}

const mostFiles = 5000;

/** The notes below a folder, nearest first. What is hidden is left out, and so are links. */
export async function walk(root: string): Promise<string[]> {
  const folders = [root];
  const notes: string[] = [];
  for (const folder of folders) {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      const path = join(folder, entry.name);
      if (entry.name.startsWith(".")) continue;
      if (entry.isDirectory()) folders.push(path);
      else if (entry.isFile() && /\.md$/i.test(entry.name)) notes.push(path);
      if (notes.length === mostFiles) return notes;
    }
  }
  return notes;
}
