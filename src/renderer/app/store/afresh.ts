import { wait } from "../../../shared/clock.ts";
import { list, type Raw, record, records, worded } from "../../../shared/read.ts";
import { messageKey } from "../chats/feed.ts";
import { staying } from "../chats/link-back.ts";
import { askHistory, isIdle } from "../chats/transcript-pages.ts";
import { handoverMessage } from "../model/notices.ts";
import { keyOf } from "../model/session-keys.ts";
import { makeOnce } from "../see-through.ts";
import type { Afresh, History, Sending, Typing, Versions } from "./concerns.ts";
import type { Core } from "./core.ts";
import { refuseOffline, wakeLink } from "./link-ready.ts";
import { post } from "./post.ts";
import { type Note, undertake } from "./undertakings.ts";

/** A Bot that is at nothing for as long as `begins` does not note anything any more. */
const handover = { longest: 180_000, every: 2500, begins: 10_000 };

const brokenOff = "刚才没来得及重新开始，对话还是原来的样子。要清空的话，再点一次「重新开始对话」。";

/** Its gateway was started anew, for one. */
const cutShort = "它记到一半断了，对话没有清空，再试一次";

const toolCalls = new Set<unknown>(["toolCall", "tool_use", "toolUse"]);

/** A Bot's last word, behind which no tool is at work. */
const isLastWord = (message: Raw): boolean =>
  message.role === "assistant" && !list(message.content).some((part) => toolCalls.has(record(part).type));

export function createAfresh(store: Core & Typing & History & Sending & Versions): Afresh {
  const { host, clock } = store;

  /** What the person said last, wherever that was written. */
  function lastAsked(chat: string): string | undefined {
    const line = store.snapshot().lines[chat]?.findLast(({ role }) => role === "user");
    return line?.role === "user" ? (line.nonce ?? line.id) : undefined;
  }

  const newestKey = async (bot: string): Promise<string> => {
    const newest = { sessionKey: keyOf(bot), agentId: bot, limit: 1 };
    return messageKey(records(record(await host.call("chat.history", newest)).messages).at(-1));
  };

  /** The chat ended with that message before. */
  const wasEmptied = async (bot: string, last: string): Promise<boolean> => (await newestKey(bot)) !== last;

  async function empty(bot: string, note: Note): Promise<void> {
    const last = await newestKey(bot);
    note({ last });
    const reset = { key: keyOf(bot), agentId: bot, reason: "new" } as const;
    await makeOnce<unknown>(
      store,
      ({ call }) => call("sessions.reset", reset),
      async () => (await wasEmptied(bot, last)) || undefined,
    );
  }

  /** The Bot notes down what it still needs; whatever it was at before comes to its end first. */
  async function handOver(bot: string): Promise<void> {
    const session = { sessionKey: keyOf(bot), agentId: bot };
    const newest = async () => {
      const answer = await askHistory(store, session.sessionKey, { limit: 4, toolResultMaxChars: 200 });
      return { last: record(answer.messages?.at(-1)), idle: isIdle(answer) };
    };
    const before = messageKey((await newest()).last);
    await post(store, {
      ...session,
      message: handoverMessage,
      idempotencyKey: `carry-${store.uuid()}`,
    });
    let rests = 0;
    for (let left = handover.longest; left > 0; left -= handover.every) {
      await wait(clock, handover.every);
      if (store.snapshot().link.phase !== "ready") throw new Error(cutShort);
      const { last, idle } = await newest();
      if (idle && isLastWord(last) && messageKey(last) !== before) break;
      rests = idle ? rests + handover.every : 0;
      if (rests >= handover.begins) throw new Error(cutShort);
    }
  }

  async function clear(bot: string, carry: boolean, note: Note): Promise<void> {
    const key = keyOf(bot);
    const check = staying(store);
    const asked = lastAsked(bot);
    if (carry) await handOver(bot);
    check();
    if (lastAsked(bot) !== asked) throw new Error("刚才又说了新的话，对话没有清空");
    await store.silently(bot, () => empty(bot, note));
    store.dropAccepted(bot);
    store.forget(bot);
    store.patch(({ lines, live, faults, failures, rewriting }) => {
      const { [key]: _, ...others } = live;
      return {
        lines: { ...lines, [bot]: [] },
        live: others,
        faults: { ...faults, [bot]: "" },
        failures: { ...failures, [bot]: undefined },
        rewriting: { ...rewriting, [bot]: undefined },
      };
    });
    await store.load(bot);
  }

  return {
    async fresh(bot, carry = true) {
      // The person waits for it and can do nothing else.
      refuseOffline(store);
      await wakeLink(store);
      await undertake(store, "afresh", { chat: bot }, (note) => clear(bot, carry, note));
    },

    async goOnClearing({ chat, last }) {
      const emptied = typeof last === "string" && (await wasEmptied(worded(chat), last));
      if (!emptied) store.fault(worded(chat), brokenOff);
    },
  };
}
