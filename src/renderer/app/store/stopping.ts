import { messageOf } from "../../../shared/scrub.ts";
import { isRoom } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import type { Rooms, Sending, Typing } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import type { Stopping } from "./ops.ts";

export function createStopping(store: Core & Typing & Rooms & Sending): Stopping {
  return {
    async stop(id) {
      store.tell("over", { key: keyOf(id) });
      if (isRoom(id)) return store.stopRoom(id);
      const busy = isBusy(store, id);
      store.callOff(id);
      // It was only about to be asked.
      if (busy && !isBusy(store, id)) return;
      try {
        await store.host.call("chat.abort", { sessionKey: keyOf(id), agentId: id, userInitiated: true });
      } catch (error) {
        store.fault(id, `没能停下来：${messageOf(error)}`);
      }
    },
  };
}
