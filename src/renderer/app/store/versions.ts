import { readBranch } from "../../../shared/methods/chats.ts";
import { many, record } from "../../../shared/read.ts";
import { keyOf } from "../model/session-keys.ts";
import type { History, Versions } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";

export function createVersions(store: Core & History & Versions): Versions {
  const { host } = store;
  const sessionOf = (bot: string) => ({ sessionKey: keyOf(bot), agentId: bot });

  return {
    async branches(bot) {
      return many(readBranch)(record(await host.call("sessions.branches.list", sessionOf(bot))).branches);
    },

    async activeLeaf(bot) {
      return (await store.branches(bot)).find(({ active }) => active)?.leafEntryId ?? "";
    },

    async turnTo(bot, leaf) {
      try {
        await host.call("sessions.branches.switch", { ...sessionOf(bot), leafEntryId: leaf });
      } catch (error) {
        // An earlier attempt may have got there unheard.
        if ((await store.activeLeaf(bot).catch(() => "")) !== leaf) throw error;
      }
      store.forget(bot);
      // What the person goes back to is not news.
      if (store.snapshot().entry?.id === bot) store.patch({ entry: undefined });
    },

    async silently(chat, change) {
      const set = (on?: true) => store.patch(({ cutting }) => ({ cutting: { ...cutting, [chat]: on } }));
      set(true);
      try {
        return await change();
      } finally {
        set();
      }
    },

    async switchBranch(bot, leaf) {
      if (isBusy(store, bot)) throw new Error("它还在回，先停下来再切");
      await store.silently(bot, () => store.turnTo(bot, leaf));
      store.patch(({ rewriting }) => ({ rewriting: { ...rewriting, [bot]: undefined } }));
      await store.load(bot);
    },
  };
}
