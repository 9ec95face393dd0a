import type { Host } from "../../../shared/channels.ts";
import { record, texts } from "../../../shared/read.ts";
import type { LocalSettings } from "../../../shared/records.ts";
import { rulesKey } from "../../app/surroundings/gateway.ts";

export type Rules = LocalSettings["rules"];

/** What this page remembers of the rules that the person shares with the gateway. */
interface Memory {
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
}

/** "unsent": the gateway lacks the last change. "shared": it had the person's rules once. */
type Standing = "unsent" | "shared" | null;

const same = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((rule, index) => rule === other[index]);

/** What the gateway knows of them. The others were written for other Bots, and hold on this computer alone. */
export const sharedRules = ({ ask, allow, here = [] }: Rules): Rules => ({
  ask: ask.filter((rule) => !here.includes(rule)),
  allow,
});

/** The gateway's rules with this computer's own. */
export const withOwn = (rules: Rules, { here }: Rules): Rules =>
  here ? { ...rules, ask: [...new Set([...here, ...rules.ask])], here } : rules;

export const sameRules = (one: Rules, other: Rules): boolean =>
  same(one.ask, other.ask) && same(one.allow, other.allow);

/** Whether the gateway lacks the last change. */
export const unsentRules = (memory: Memory): boolean => memory.getItem(rulesKey) === "unsent";

async function readRules(host: Host): Promise<Rules> {
  const { ask, allow } = record(await host.call("halvex.rules.list"));
  return { ask: texts(ask), allow: texts(allow) };
}

/** How many changes are on their way to the gateway, one after another. */
let flying = 0;
let last: Promise<unknown> = Promise.resolve();
/** The gateway lacks an earlier change, so it needs all of this computer's rules. */
let missed = false;

/**
 * Gives the rules to the gateway, now or at the next opening. Where only a change is given, it is made to what other
 * devices have written there meanwhile. Answers the rules that hold then.
 */
export function sendRules(
  host: Host,
  memory: Memory,
  own: Rules,
  change?: (rules: Rules) => Rules,
): Promise<Rules> {
  if (flying === 0) missed = unsentRules(memory);
  flying += 1;
  memory.setItem(rulesKey, "unsent");
  const sent = last.then(async () => {
    try {
      const { ask, allow } = change && !missed ? change(await readRules(host)) : own;
      await host.call("halvex.rules.set", { ask, allow });
      missed = false;
      return { ask, allow };
    } catch {
      missed = true;
      return own;
    } finally {
      flying -= 1;
      if (flying === 0 && !missed) memory.setItem(rulesKey, "shared");
    }
  });
  last = sent;
  return sent;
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
    theirs = await readRules(host);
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
