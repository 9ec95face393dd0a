/*
 * Makes, changes and deletes Bots, turns them into templates and back, and keeps their profiles in
 * the store's state. A new Bot comes from makeNewBot, whether it is made by hand or from a
 * template. Profiles are read from and written to one file of the Bot, and the state takes what
 * that file yields. A change of name or look shows in the state first and is taken back if the
 * gateway refuses it.
 */
import { record, text } from "../../../shared/read.ts";
import { readFile, setFile } from "../bot-files.ts";
import { deleteBot } from "../chats/making.ts";
import type { Bot } from "../model/bots.ts";
import { lookToAvatar } from "../model/looks.ts";
import { type Profile, profileIn, writeAbout } from "../model/profile.ts";
import { isRoom } from "../model/rooms.ts";
import { makeOnce } from "../see-through.ts";
import type { Creation, Listing, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { makeNewBot } from "./making-bots.ts";
import { buildBlueprint, parseBlueprint } from "./templates.ts";

const profileFile = "AGENTS.md";

export function createCreation(store: Core & Typing & Listing & Creation): Creation {
  const { host } = store;

  const setProfile = (bot: string, profile: Profile) =>
    store.patch(({ profiles }) => ({ profiles: { ...profiles, [bot]: profile } }));

  /** Before the gateway lists the Bot so. */
  const show = (id: string, change: Partial<Bot>) =>
    store.patch(({ bots }) => ({ bots: bots.map((bot) => (bot.id === id ? { ...bot, ...change } : bot)) }));

  // Whoever has not written yet is offered something to begin with.
  store.on("shown", ({ chat }) => {
    // A chat whose lines are missing or hold none by the person counts as not begun. Once a
    // profile is in the state, no further showing of the chat reads it again.
    const { lines, profiles } = store.snapshot();
    const begun = lines[chat]?.some(({ role }) => role === "user");
    if (!begun && !profiles[chat] && !isRoom(chat)) store.loadProfile(chat);
  });

  return {
    create: async (name, look) => (await makeNewBot(store, { name, look })).id,

    async update(agentId, { name, look }) {
      const before = store.snapshot().bots.find(({ id }) => id === agentId);
      // Only given fields are spread in, since a key holding undefined would wipe the Bot's
      // present value. The name is compared with undefined, so an empty one still goes through.
      show(agentId, { ...(name !== undefined && { name }), ...(look && { look }) });
      const change = { ...(name !== undefined && { name }), ...(look && { avatar: lookToAvatar(look) }) };
      try {
        await host.call("agents.update", { agentId, ...change });
      } catch (error) {
        // Puts back what the list held before the call, then throws on, so that the caller learns
        // of the failure too.
        if (before) show(agentId, { name: before.name, look: before.look });
        throw error;
      }
      await store.refresh();
    },

    async remove(agentId) {
      // The mark covers both the deletion and the refresh after it. The finally lifts it on
      // failure as well, or a Bot that still exists would stay marked.
      store.work.removed.add(agentId);
      try {
        await deleteBot(store, agentId);
        await store.refresh();
      } finally {
        store.work.removed.delete(agentId);
      }
    },

    async templateOf(id) {
      const bot = store.snapshot().bots.find((one) => one.id === id);
      if (!bot) throw new Error("找不到这个 Bot");
      return buildBlueprint(host, bot);
    },

    async publishTemplate(body) {
      const { url, reason } = record(
        await makeOnce(store, ({ session }) => session("/session/templates", { method: "POST", body })),
      );
      // An answer without an address counts as a failure, with the service's reason as the message
      // if it gave one.
      if (!text(url)) throw new Error(text(reason) || "没发布成");
      return text(url);
    },

    fetchTemplate: async (code) => parseBlueprint(await host.session(`/t/${encodeURIComponent(code)}.json`)),

    async installTemplate(template) {
      const taken = new Set(store.snapshot().bots.map(({ name }) => name));
      let name = template.name;
      // With "Ada" and "Ada 2" taken, the loop tries "Ada", then "Ada 2", and stops at "Ada 3".
      // The number is always added to the template's own name, so it never becomes "Ada 2 3".
      for (let next = 2; taken.has(name); next++) name = `${template.name} ${next}`;
      return makeNewBot(store, { name, look: template.look, template });
    },

    async loadProfile(bot) {
      const known = store.snapshot().profiles[bot];
      // A failed read is no error to the caller: the profile known before stays, or the one that
      // an empty file gives.
      const profile = await readFile(host, bot, profileFile).then(
        ({ content }) => profileIn(content),
        () => known ?? profileIn(""),
      );
      setProfile(bot, profile);
    },

    async saveAbout(bot, about) {
      // The new text is worked into the old content of the file, and the state then takes the
      // profile from what setFile gives back, not from the words typed.
      setProfile(bot, profileIn(await setFile(host, bot, profileFile, (old) => writeAbout(about, old))));
    },
  };
}
