import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join, parse } from "node:path";
import { fileURLToPath } from "node:url";

/** What a tool does amid its work; each may know more. */
export interface Part extends Record<string, unknown> {
  /** Ends with this text. */
  fail?: string;
  hang?: boolean;
  /** Takes the program that started it down. */
  kill?: boolean;
  /** Only in its run of this number, the first being 1. */
  run?: number;
}

const here = fileURLToPath(new URL(".", import.meta.url));

/** Stand-ins for the macOS tools of this folder under their real names, to be handed to the code that runs them. */
export function standIns(folder: string) {
  mkdirSync(folder, { recursive: true });
  for (const file of readdirSync(here).filter((name) => /\.(mjs|sh)$/.test(name) && name !== "play.mjs"))
    symlinkSync(join(here, file), join(folder, parse(file).name));
  const screenApp = join(folder, "Halvex Bot Computer Use.app");
  mkdirSync(join(screenApp, "Contents/MacOS"), { recursive: true });
  const program = `#!/bin/sh\nexec '${join(folder, "halvex-screen")}' "$@"\n`;
  writeFileSync(join(screenApp, "Contents/MacOS/halvex-screen"), program, { mode: 0o755 });
  return {
    screenApp,
    path: (tool: string) => join(folder, tool),
    play: (tool: string, part: Part) => writeFileSync(join(folder, `${tool}.play`), JSON.stringify(part)),
    /** Every call until now: the tool's name and its arguments. */
    calls(): string[][] {
      const calls = join(folder, "calls");
      if (!existsSync(calls)) return [];
      return readFileSync(calls, "utf8")
        .trimEnd()
        .split("\n")
        .map((line) => JSON.parse(line));
    },
  };
}
