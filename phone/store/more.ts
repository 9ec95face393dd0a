import { setFile } from "../../src/renderer/app/bot-files.ts";
import { ownerOf } from "../../src/renderer/app/chats/entries.ts";
import { deleteBot, makeBot } from "../../src/renderer/app/chats/making.ts";
import { trailAdded } from "../../src/renderer/app/chats/trails.ts";
import type { Bot } from "../../src/renderer/app/model/bots.ts";
import { type Look, lookToAvatar } from "../../src/renderer/app/model/looks.ts";
import { profileIn, writeAbout } from "../../src/renderer/app/model/profile.ts";
import type { Approval, Decision, TrailEntry } from "../../src/shared/records.ts";
import type { Chats } from "./chats.ts";
import type { Core } from "./core.ts";
import type { Listing } from "./listing.ts";

/** The Bots themselves, their computer on the screen, and what they ask. */
export function createMore(core: Core & Chats & Listing) {
  const { host, snapshot, patch } = core;
  /** Before the gateway lists the Bot so. */
  const show = (id: string, change: Partial<Bot>) =>
    patch(({ bots }) => ({ bots: bots.map((bot) => (bot.id === id ? { ...bot, ...change } : bot)) }));

  return {
    create(name: string, look: Look): Promise<string> {
      const words = { nameless: "云电脑没有回 Bot 的编号", removable: "在列表里长按可以删掉它" };
      return makeBot(core, name, look, words);
    },
    async update(agentId: string, { name, look }: { name?: string; look?: Look }): Promise<void> {
      const before = snapshot().bots.find(({ id }) => id === agentId);
      show(agentId, { ...(name !== undefined && { name }), ...(look && { look }) });
      const change = { ...(name !== undefined && { name }), ...(look && { avatar: lookToAvatar(look) }) };
      try {
        await host.call("agents.update", { agentId, ...change });
      } catch (error) {
        if (before) show(agentId, { name: before.name, look: before.look });
        throw error;
      }
      await core.refresh();
    },
    async remove(agentId: string): Promise<void> {
      core.work.removed.add(agentId);
      try {
        await deleteBot(core, agentId);
        await core.refresh();
      } finally {
        core.work.removed.delete(agentId);
      }
    },
    async saveAbout(bot: string, about: string): Promise<void> {
      const content = await setFile(host, bot, "AGENTS.md", (old) => writeAbout(about, old));
      patch(({ profiles }) => ({ profiles: { ...profiles, [bot]: profileIn(content) } }));
    },

    watch: (id: string, teach = false): void => patch({ watching: { id, teach } }),
    unwatch: (): void => patch({ watching: undefined }),

    /** The chat in which a card or an entry of the trail stands. */
    ownerOf: (sessionKey?: string): string | undefined => ownerOf(snapshot(), sessionKey),
    raise: (card: Approval): void =>
      patch(({ approvals }) => ({ approvals: [...approvals.filter(({ id }) => id !== card.id), card] })),
    /** An answer that could not be handed on is asked for again. */
    async decide(card: Approval, decision: Decision): Promise<void> {
      const drop = (approvals: Approval[]) => approvals.filter(({ id }) => id !== card.id);
      patch(({ approvals }) => ({ approvals: drop(approvals) }));
      await host.decide(card.id, decision).catch(() => {
        if (core.clock.now() < card.expiresAt)
          patch(({ approvals }) => ({ approvals: [...drop(approvals), card] }));
      });
    },
    addTrail: (entry: TrailEntry): void =>
      patch(({ trails }) => ({ trails: trailAdded(core.storage, trails, entry) })),
  };
}
