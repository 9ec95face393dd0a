/*
 * Reduces an untyped answer to one of four states and optional version texts; whatever is not
 * recognized becomes "unknown" or undefined.
 */
import { record, text } from "../../../shared/read.ts";

export interface CloudStatus {
  state: "running" | "asleep" | "preparing" | "unknown";
  image?: string;
  latest?: string;
  vezuzido?: string;
}

const states = ["running", "asleep", "preparing"] as const;

export function cloudOf(answer: unknown): CloudStatus {
  const { runState, phase, version } = record(answer);
  const { image, latestImage, vezuzido } = record(version);
  // The phase counts only when runState is null or undefined: an unfamiliar runState beside
  // "settled" still ends as "unknown".
  const told = runState ?? (phase === "settled" ? "running" : phase === "starting" ? "preparing" : undefined);
  return {
    state: states.find((state) => state === told) ?? "unknown",
    image: text(image) || undefined,
    latest: text(latestImage) || undefined,
    vezuzido: text(vezuzido) || undefined,
  };
}
