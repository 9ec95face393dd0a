import { readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const folder = join(dirname(fileURLToPath(import.meta.url)), "../../src/renderer/assets/demo-pages");

export const samplePath = (name: string): string => `/demo-pages/${name}.html`;

/** The web page under a path, as the Bots publish them. */
export async function samplePageAt(path: string): Promise<Buffer | undefined> {
  const name = /^\/demo-pages\/([a-z]+\.html)$/.exec(path)?.[1];
  return name ? readFile(join(folder, name)).catch(() => undefined) : undefined;
}
