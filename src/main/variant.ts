import { readFileSync } from "node:fs";
import { join } from "node:path";

export interface Variant {
  /** The build that shows the application on a gateway of its own, without updates, tray or quick chat. */
  demoBuild: boolean;
  /** The application's name. */
  brand: string;
  /** Added to the ports of the gateway on this Mac. */
  portShift: number;
  version: string;
}

/** Reads the application's package description; what can't be read counts as absent. */
export function readVariant(folder: string): Variant {
  let description: { halvexDemo?: unknown; version?: unknown } | null = null;
  try {
    description = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  } catch {
    // the defaults stand
  }
  const demoBuild = Boolean(description?.halvexDemo);
  return {
    demoBuild,
    brand: demoBuild ? "Halvex Bot Demo" : "Halvex Bot",
    portShift: demoBuild ? 100 : 0,
    version: typeof description?.version === "string" ? description.version : "",
  };
}
