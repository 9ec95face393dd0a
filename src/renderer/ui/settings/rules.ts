import type { Host } from "../../../shared/channels.ts";
import { list, record } from "../../../shared/read.ts";
import type { LocalSettings } from "../../../shared/records.ts";
import { rulesKey } from "../../app/page/gateway.ts";

export type Rules = LocalSettings["rules"];

/** What this page remembers of the rules that the person shares with the gateway. */
interface Memory {
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
}

/** "unsent": the gateway lacks the last change. "shared": it had the person's rules once. */
type Standing = "unsent" | "shared" | null;

const texts = (value: unknown): string[] => list(value).filter((one) => typeof one === "string");

const same = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((rule, index) => rule === other[index]);

export const sameRules = (one: Rules, other: Rules): boolean =>
  same(one.ask, other.ask) && same(one.allow, other.allow);

/** Whether the gateway lacks the last change. */
export const unsentRules = (memory: Memory): boolean => memory.getItem(rulesKey) === "unsent";

let sendings = 0;

/** Gives the rules to the gateway, now or at the next opening. */
export async function sendRules(host: Host, memory: Memory, { ask, allow }: Rules): Promise<boolean> {
  const sending = ++sendings;
  memory.setItem(rulesKey, "unsent");
  try {
    await host.call("halvex.rules.set", { ask, allow });
  } catch {
    return false;
  }
  // An answer to the change before says nothing about the last one.
  if (sending === sendings) memory.setItem(rulesKey, "shared");
  return true;
}

/** The rules that hold, once this computer and the gateway have told each other. */
export async function settleRules(host: Host, memory: Memory, own: Rules): Promise<Rules> {
  const standing = memory.getItem(rulesKey) as Standing;
  if (standing === "unsent") {
    await sendRules(host, memory, own);
    return own;
  }
  let theirs: Rules;
  try {
    const answer = record(await host.call("halvex.rules.list"));
    theirs = { ask: texts(answer.ask), allow: texts(answer.allow) };
  } catch {
    return own;
  }
  const none = theirs.ask.length + theirs.allow.length === 0;
  if (none && standing === null && own.ask.length + own.allow.length > 0) {
    await sendRules(host, memory, own);
    return own;
  }
  memory.setItem(rulesKey, "shared");
  return theirs;
}
