import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, renameSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { detach } from "../place/agent.ts";
import { isNewer } from "./release.ts";

const discard = (path: string) => detach("/bin/rm", ["-rf", path]);

/** Takes an unpacked update away in one step: a kill must not leave half of it where whole ones lie. */
export function forgetStaged(folder: string, build: string): void {
  const staged = join(folder, `staged-${build}`);
  const aside = join(folder, `old-${build}-${Date.now()}`);
  if (!existsSync(staged)) return;
  renameSync(staged, aside);
  discard(aside);
}

interface Places {
  /** The running application. */
  bundle: string;
  build: string;
  /** The folder of updates. */
  folder: string;
}

const nearPark = ({ folder, build }: Places) => join(folder, `old-${build}.app`);
const farPark = ({ bundle }: Places) => `${bundle}.old`;

const afterwards = `
while kill -0 "$1" 2>/dev/null; do sleep 0.2; done
[ -e "$2" ] || mv "$3" "$2" || mv "$4" "$2"
[ -z "$5" ] || exec "$5" -n "$2"`;

/**
 * Waits for the end of this process. Should it be killed between the two renames of a swap, the parked bundle goes
 * back to its place. Then `open`, if given, opens the application: as a new one, for the
 * system takes the old one to be running for a moment longer.
 */
export function watchOver(places: Places, open = ""): void {
  const args = [`${process.pid}`, places.bundle, nearPark(places), farPark(places), open];
  detach("/bin/sh", ["-c", afterwards, "halvex", ...args]);
}

/** Puts the unpacked update in the running bundle's place, or leaves everything as it was and fails. */
export function swap(places: Places, staged: string, ditto: string): void {
  const { bundle } = places;
  const near = statSync(dirname(bundle)).dev === statSync(staged).dev;
  const parked = near ? nearPark(places) : farPark(places);
  const source = near ? staged : `${bundle}.updating`;
  rmSync(parked, { recursive: true, force: true });
  if (!near) {
    rmSync(source, { recursive: true, force: true });
    execFileSync(ditto, [staged, source], { stdio: "pipe" });
  }
  renameSync(bundle, parked);
  try {
    renameSync(source, bundle);
  } catch (error) {
    renameSync(parked, bundle);
    throw error;
  }
  if (!near) discard(parked);
}

/** Removes what earlier updates left behind; newer ones stay. */
export function tidy({ folder, bundle, build }: Places): void {
  for (const entry of existsSync(folder) ? readdirSync(folder) : []) {
    const [, of] = entry.match(/^(?:staged-|unpacking-)?(\d{6}\.\d{4})/) ?? [];
    if (entry.startsWith("old-") || (of && !isNewer(of, build))) discard(join(folder, entry));
  }
  for (const left of [`${bundle}.old`, `${bundle}.updating`]) if (existsSync(left)) discard(left);
}
