import { wait } from "../../../shared/clock.ts";
import { record, records, text } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { readFile, setFile } from "../bot-files.ts";
import { greeting, type Look, lookToAvatar } from "../model/looks.ts";
import { type Profile, readAbout, readStarters, writeAbout } from "../model/profile.ts";
import { isRoom } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import type { Creation, Listing, Navigation } from "./concerns.ts";
import { ask, type Core } from "./core.ts";
import { applyBlueprint, buildBlueprint, parseBlueprint } from "./templates.ts";

const mostLooks = 10;
const looksEvery = 1000;

/** The gateway makes an id of its own from such a name. */
const givesId = (name: string): boolean => /^[\w -]*$/.test(name) && /[a-z\d]/i.test(name);

const profileFile = "AGENTS.md";
const profileIn = (content: string): Profile => ({
  about: readAbout(content),
  starters: readStarters(content),
});

type Maker = Pick<Core, "host" | "uuid" | "clock"> & Pick<Listing, "refresh">;

/** Whether the gateway has that Bot; where the link has gone, it gets some time to come back. */
async function isThere({ host, clock }: Maker, id: string): Promise<boolean> {
  for (let left = mostLooks; left > 0; left--) {
    const answer = await ask({ host }, "agents.list");
    if (answer !== undefined) return records(record(answer).agents).some((agent) => agent.id === id);
    await wait(clock, looksEvery);
  }
  return false;
}

/** Makes a Bot that has greeted the person, and answers its id. */
export async function makeBot(
  maker: Maker,
  name: string,
  look: Look,
  nameless = "没拿到新 Bot 的编号",
): Promise<string> {
  const { host, uuid, refresh } = maker;
  const chosen = givesId(name) ? undefined : `bot-${uuid().slice(0, 6)}`;
  const params = { name, avatar: lookToAvatar(look), ...(chosen && { agentId: chosen }) };
  const answer = record(
    await host.call("agents.create", params).catch(async (error) => {
      // Only the answer may have been lost: a second attempt would make a second Bot.
      if (chosen && (await isThere(maker, chosen))) return { agentId: chosen };
      throw error;
    }),
  );
  const agentId = text(answer.agentId) || text(answer.id);
  if (!agentId) throw new Error(nameless);
  await host
    .session(`/session/provision?agent=${encodeURIComponent(agentId)}`, { method: "POST" })
    .catch(() => {});
  try {
    await host.call("sessions.create", { key: keyOf(agentId), agentId });
    await host.call("chat.inject", { sessionKey: keyOf(agentId), message: greeting(name) });
  } catch (error) {
    throw new Error(`「${name}」没建完（${messageOf(error)}），在左边右键可以删掉它`);
  } finally {
    await refresh();
  }
  return agentId;
}

export function createCreation(store: Core & Listing & Navigation & Creation): Creation {
  const { host } = store;

  const setProfile = (bot: string, profile: Profile) =>
    store.patch(({ profiles }) => ({ profiles: { ...profiles, [bot]: profile } }));

  // Whoever has not written yet is offered something to begin with.
  store.on("shown", ({ chat }) => {
    const { lines, profiles } = store.snapshot();
    const begun = lines[chat]?.some(({ role }) => role === "user");
    if (!begun && !profiles[chat] && !isRoom(chat)) store.loadProfile(chat);
  });

  return {
    async create(name, look) {
      const id = await makeBot(store, name, look);
      store.select(id);
      return id;
    },

    async update(agentId, { name, look }) {
      const change = { ...(name !== undefined && { name }), ...(look && { avatar: lookToAvatar(look) }) };
      await host.call("agents.update", { agentId, ...change });
      await store.refresh();
    },

    async remove(agentId) {
      await host.call("agents.delete", { agentId, deleteFiles: true });
      await store.refresh();
    },

    async publishTemplate(id) {
      const bot = store.snapshot().bots.find((one) => one.id === id);
      if (!bot) throw new Error("找不到这个 Bot");
      const body = await buildBlueprint(host, bot);
      const { url, reason } = record(await host.session("/session/templates", { method: "POST", body }));
      if (!text(url)) throw new Error(text(reason) || "没发布成");
      return text(url);
    },

    fetchTemplate: async (code) => parseBlueprint(await host.session(`/t/${encodeURIComponent(code)}.json`)),

    async installTemplate(template) {
      const taken = new Set(store.snapshot().bots.map(({ name }) => name));
      let name = template.name;
      for (let next = 2; taken.has(name); next++) name = `${template.name} ${next}`;
      const id = await store.create(name, template.look);
      const problems = await applyBlueprint(host, id, keyOf(id), template, store.uuid);
      await store.loadProfile(id);
      return { id, problems };
    },

    async loadProfile(bot) {
      const known = store.snapshot().profiles[bot];
      const profile = await readFile(host, bot, profileFile).then(
        ({ content }) => profileIn(content),
        () => known ?? profileIn(""),
      );
      setProfile(bot, profile);
    },

    async saveAbout(bot, about) {
      setProfile(bot, profileIn(await setFile(host, bot, profileFile, (old) => writeAbout(about, old))));
    },
  };
}
