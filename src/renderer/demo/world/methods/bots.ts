/*
 * Lists, creates, changes and deletes the realm's bots, and reads and writes their files. Creating
 * and deleting a bot, or changing its identity, emits an event so that listeners know to look
 * again; writing a file emits none. Files are guarded by hashes: a read hands one out, and a write
 * that sends it back is refused if the content has changed in between.
 */
import { worded } from "../../../../shared/read.ts";
import { botOf, type Methods, type Realm } from "../realm.ts";
import { abort } from "../runs.ts";
import { mainKey } from "../sessions.ts";

/** Changes whenever the text does. */
function hashOf(text: string): string {
  let hash = 2_166_136_261;
  // Math.imul keeps the product within 32 bits, and the shift makes it unsigned, so the hex text
  // has no minus sign.
  for (let place = 0; place < text.length; place++)
    hash = Math.imul(hash ^ text.charCodeAt(place), 16_777_619) >>> 0;
  return `${hash.toString(16)}-${text.length}`;
}

export function botMethods(realm: Realm): Methods {
  const { emit, sessions } = realm;

  const changed = (id: string, reason: string) =>
    emit({ event: "sessions.changed", payload: { sessionKey: mainKey(id), agentId: id, reason } });

  // A wished id is taken as it stands; otherwise the name is reduced to one, so "My Bot!" gives
  // "my-bot". A name without Latin letters or digits leaves nothing and falls back to "bot".
  function freeId(wished: string, name: string): string {
    const stem =
      wished ||
      name
        .toLowerCase()
        .replace(/[^a-z\d]+/g, "-")
        .replace(/^-|-$/g, "") ||
      "bot";
    const taken = (id: string) => realm.bots.some((one) => one.id === id);
    if (!taken(stem)) return stem;
    // The bot without a number counts as the first, so a second "my-bot" becomes "my-bot-2".
    let number = 2;
    while (taken(`${stem}-${number}`)) number += 1;
    return `${stem}-${number}`;
  }

  return {
    "agents.list": () => ({
      defaultId: "main",
      agents: realm.bots.map(({ id, name, avatar, members }) => ({
        id,
        identity: { name, avatar },
        ...(members && { members }),
      })),
    }),

    "agents.create"({ agentId, name, avatar }) {
      const id = freeId(worded(agentId), worded(name));
      realm.bots = [
        ...realm.bots,
        { id, name: worded(name) || id, avatar: worded(avatar), files: new Map() },
      ];
      changed(id, "create");
      return { agentId: id };
    },

    "agents.update"({ agentId, name, avatar }) {
      const bot = botOf(realm, agentId);
      // Tests the type and not the truth, so an empty name is set while an absent one changes
      // nothing.
      if (typeof name === "string") bot.name = name;
      if (typeof avatar === "string") bot.avatar = avatar;
      emit({ event: "agent.identity.changed", payload: { agentId: bot.id } });
      return {};
    },

    "agents.delete"({ agentId }) {
      const bot = botOf(realm, agentId);
      realm.bots = realm.bots.filter((one) => one !== bot);
      // Walks over a copy, since sessions are removed from the map inside the loop.
      for (const session of [...sessions.values()])
        if (session.agentId === bot.id) {
          // Comes before the removal, so that abort meets the session while it is still in the
          // map.
          abort(realm, session);
          sessions.delete(session.key);
        }
      changed(bot.id, "delete");
      return {};
    },

    "agents.files.get"({ agentId, name }) {
      const content = botOf(realm, agentId).files.get(worded(name));
      // An empty file is still a file: only undefined counts as missing.
      return { file: content === undefined ? { missing: true } : { content, hash: hashOf(content) } };
    },

    /** Refuses to write over a file that has changed since it was read. */
    "agents.files.set"({ agentId, name, content, expectedHash, expectedMissing }) {
      const { files } = botOf(realm, agentId);
      const before = files.get(worded(name));
      // A writer may expect the file to be absent or to have a certain hash; a file that has
      // vanished fails the hash too. With neither expectation the write goes through unchecked.
      const moved =
        (expectedMissing === true && before !== undefined) ||
        (typeof expectedHash === "string" && (before === undefined || hashOf(before) !== expectedHash));
      if (moved) throw new Error("这份文件刚刚在别处改过了，重新打开再改");
      files.set(worded(name), worded(content));
      // Serves as expectedHash for the next write, without another read.
      return { hash: hashOf(worded(content)) };
    },
  };
}
