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
  /** The application's identifier on a Mac. */
  bundleId: string;
  /** The public half of the key that signs updates: Ed25519, SPKI in DER, base64. Without it there are none. */
  updateKey: string;
}

/** Reads the application's package description; what can't be read counts as absent. */
export function readVariant(folder: string): Variant {
  let description: Record<string, unknown> | null = null;
  try {
    description = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  } catch {
    // the defaults stand
  }
  const demoBuild = Boolean(description?.halvexDemo);
  const text = (key: string) => {
    const value = description?.[key];
    return typeof value === "string" ? value : "";
  };
  return {
    demoBuild,
    brand: demoBuild ? "Halvex Bot Demo" : "Halvex Bot",
    portShift: demoBuild ? 100 : 0,
    version: text("version"),
    bundleId: text("halvexBundleId"),
    updateKey: text("halvexUpdateKey"),
  };
}
