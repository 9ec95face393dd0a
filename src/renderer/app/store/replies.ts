import { record } from "../../../shared/read.ts";
import { askHistory, isIdle } from "../chats/transcript-pages.ts";
import { gidOf, roomKey } from "../model/rooms.ts";
import { gatewayBack } from "../surroundings/gateway.ts";
import type { Rooms } from "./concerns.ts";
import type { Core } from "./core.ts";

/** So often a member at work is looked after, for its last word may have been missed. */
const lookEvery = 20_000;
/** A member of whom nothing can be learned for so long counts as done. */
const longestSilence = 300_000;

/** Waits for the next look, which comes at once when the link is back: what was said meanwhile went unheard. */
const nextLook = ({ clock }: Core): Promise<void> =>
  new Promise((done) => {
    const end = () => {
      cancel();
      stop();
      done();
    };
    const cancel = clock.after(lookEvery, end);
    const stop = gatewayBack.subscribe(end);
  });

/**
 * Shows a member of a room at work, and follows what they make of a message. To be called before the message goes out,
 * for the answer may come first. A session answers its messages in their order. `underWay`: that went out before, and
 * maybe somebody follows the reply already.
 */
export function followReply(
  core: Core & Pick<Rooms, "crew">,
  chat: string,
  member: string,
  underWay = false,
) {
  const { waiting, gateway } = core.work;
  const sessionKey = roomKey(member, gidOf(chat));
  core.crew(chat, member, true);
  let end = () => {};
  const ended = new Promise<true>((done) => {
    end = () => done(true);
  });
  const before = waiting.get(sessionKey) ?? [];
  const others = underWay ? before[0] : undefined;
  if (others) others.add(end);
  else waiting.set(sessionKey, [...before, new Set([end])]);
  return {
    /** Completes with the reply, or when for long nobody could tell whether the member is still at work. */
    async comes(longest = longestSilence): Promise<void> {
      for (let silent = 0; silent < longest; ) {
        const from = core.clock.now();
        if (await Promise.race([ended, nextLook(core)])) return;
        if (core.work.gateway !== gateway) return;
        // Without a link nobody can tell, and whom the answer calls is still to be asked.
        if (core.snapshot().link.phase !== "ready") continue;
        const answer = await askHistory(core, sessionKey, { limit: 1 });
        if (isIdle(answer)) return;
        silent = record(answer.sessionInfo).hasActiveRun ? 0 : silent + core.clock.now() - from;
      }
    },
    /** Waits no longer; the member is at work as long as somebody does. */
    leave(): void {
      const all = waiting.get(sessionKey) ?? [];
      for (const one of all) one.delete(end);
      const left = all.filter(({ size }) => size > 0);
      if (left.length > 0) waiting.set(sessionKey, left);
      else waiting.delete(sessionKey);
      if (left.length === 0) core.crew(chat, member, false);
    },
  };
}

/** A reply of that session has ended; false when nobody waits for one. */
export function replyEnded({ work: { waiting, endings } }: Core, sessionKey: string): boolean {
  endings.set(sessionKey, (endings.get(sessionKey) ?? 0) + 1);
  const [first, ...others] = waiting.get(sessionKey) ?? [];
  if (!first) return false;
  waiting.set(sessionKey, others);
  for (const end of first) end();
  return true;
}
