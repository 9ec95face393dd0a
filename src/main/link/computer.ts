import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { writeStored } from "../disk.ts";
import { asNewcomer, type KeyStore } from "./connection-keys.ts";

/** What tells this Mac from every other one; nothing where that can't be asked. */
const numberOf = (ioreg: string): Promise<string | undefined> =>
  new Promise((done) => {
    execFile(ioreg, ["-rd1", "-c", "IOPlatformExpertDevice"], { timeout: 5000 }, (_, out = "") =>
      done(/"IOPlatformUUID" = "([^"]+)"/.exec(out)?.[1]),
    );
  });

/**
 * Whoever moves to a new Mac brings the keys along, and the old one may stay in use: as one device Bots would work on
 * whichever has connected last. So what has come from another computer becomes a device of its own.
 */
export async function knowComputer(data: string, keys: KeyStore, ioreg: string): Promise<void> {
  const number = await numberOf(ioreg);
  if (number === undefined) return;
  const file = join(data, "computer");
  const name = createHash("sha256").update(number).digest("hex");
  let before = "";
  try {
    before = readFileSync(file, "utf8");
  } catch {
    // the first start of a version that asks
  }
  if (before === name) return;
  if (before) keys.write(asNewcomer);
  writeStored(file, name);
}
