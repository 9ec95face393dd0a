import { classifyFault, reasonOf, silenceOf } from "../model/faults.ts";
import type { RunFailure } from "../model/lines.ts";
import type { Typing } from "./concerns.ts";
import type { Core } from "./core.ts";

/** Says in a room who did not answer, and why. */
export function tellSilence(
  store: Core & Typing,
  chat: string,
  member: string,
  { raw, reason }: RunFailure,
): string {
  const { bots, faults } = store.snapshot();
  const who = bots.find(({ id }) => id === member)?.name;
  const cause = reasonOf(raw, reason).replace(/。?$/, "。");
  const again = classifyFault(raw, reason).actions.includes("retry") ? "可以 @ 一下再说一次。" : "";
  const told = who ? silenceOf(who, cause + again, faults[chat]) : cause;
  store.fault(chat, told);
  return told;
}
