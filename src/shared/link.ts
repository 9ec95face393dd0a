import type { LinkState } from "./records.ts";

/** Whether there is a gateway whose Bots can be shown, reached or not. */
export const isJoined = ({ phase, pairing }: Pick<LinkState, "phase" | "pairing">): boolean =>
  phase !== "unpaired" && phase !== "approval" && !pairing;

/** Whether the Bots are the person's own; else they are a guest on somebody's cloud computer, who changes nothing there. */
export const isOwner = ({ access }: Pick<LinkState, "access">): boolean => access !== "limited";

/** Why the link is offline when the gateway knows this device no more: no other attempt helps, only joining anew. */
export const removedReason = "这台设备被移出了，需要重新连接";
