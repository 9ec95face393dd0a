import type { LinkState } from "./records.ts";

/** Whether there is a gateway whose Bots can be shown, reached or not. */
export const isJoined = ({ phase, pairing }: Pick<LinkState, "phase" | "pairing">): boolean =>
  phase !== "unpaired" && phase !== "approval" && !pairing;
