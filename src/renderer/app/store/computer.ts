import type { PlaceStatus } from "../../../shared/records.ts";
import { kickoffMessage } from "../model/notices.ts";
import { keyOf } from "../model/session-keys.ts";
import type { Computer, Listing, Runs } from "./concerns.ts";
import type { Core } from "./core.ts";
import { linkReady, wakeLink } from "./link-ready.ts";
import { postThrough } from "./post.ts";

export function createComputer(store: Core & Runs & Listing): Computer {
  const { host } = store;

  return {
    async settlePlace(onStep = () => {}) {
      let stop = () => {};
      const ended = new Promise<PlaceStatus>((done) => {
        stop = host.onPlace((status) => (status.step ? onStep(status.step) : done(status)));
      });
      const place = await host.place().catch(() => undefined);
      if (place?.step) onStep(place.step);
      const { error } = place?.step ? await ended : {};
      stop();
      if (error) throw new Error(`没能把 Bot 装到这台 Mac 上：${error}`);
      await linkReady(store);
      await store.refresh();
    },

    async kickoff(id, facts) {
      const key = keyOf(id);
      const end = store.begin(key);
      try {
        await wakeLink(store);
        const message = kickoffMessage(facts);
        const letter = { sessionKey: key, agentId: id, message, idempotencyKey: store.uuid() };
        store.claim(key, await postThrough(store, letter));
      } catch (error) {
        end();
        throw error;
      }
    },
  };
}
