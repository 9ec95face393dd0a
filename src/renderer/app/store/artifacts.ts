import { ask } from "../chats/ask.ts";
import { artifactsOf } from "../model/routines.ts";
import { keyOf } from "../model/session-keys.ts";
import { cached, remember } from "../surroundings/remote.ts";
import type { Artifacts } from "./concerns.ts";
import type { Core } from "./core.ts";
import { createNewest } from "./newest.ts";

export function createArtifacts(store: Core & Artifacts): Artifacts {
  const begin = createNewest();
  const named = (bot: string, name: string) =>
    store.snapshot().artifacts[bot]?.find((artifact) => artifact.name === name);

  return {
    async loadArtifacts(bot) {
      const newest = begin(bot);
      const answer = await ask(store, "artifacts.list", { sessionKey: keyOf(bot), messageRole: "assistant" });
      if (!newest()) return;
      const found = answer === undefined ? undefined : artifactsOf(answer);
      if (found) remember(`artifacts:${bot}`, found);
      store.patch(({ artifacts }) => ({
        artifacts: { ...artifacts, [bot]: found ?? artifacts[bot] ?? cached(`artifacts:${bot}`) ?? [] },
      }));
    },

    async artifactNamed(bot, name) {
      if (!named(bot, name)) await store.loadArtifacts(bot);
      return named(bot, name);
    },

    saveArtifact: (bot, { id, name }) => store.host.save(keyOf(bot), id, name),
  };
}
