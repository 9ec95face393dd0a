import { messageOf } from "../../../shared/scrub.ts";
import { isRoom } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import type { Rooms, Sending, Typing } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import type { Stopping } from "./ops.ts";

const unstopped = "没能停下来：";

export function createStopping(store: Core & Typing & Rooms & Sending): Stopping {
  return {
    async stop(id) {
      store.tell("over", { key: keyOf(id) });
      if (store.snapshot().faults[id]?.startsWith(unstopped)) store.fault(id, "");
      try {
        if (isRoom(id)) return await store.stopRoom(id);
        const busy = isBusy(store, id);
        store.callOff(id);
        // It was only about to be asked.
        if (busy && !isBusy(store, id)) return;
        await store.host.call("chat.abort", { sessionKey: keyOf(id), agentId: id, userInitiated: true });
      } catch (error) {
        store.fault(id, `${unstopped}${messageOf(error)}`);
      }
    },
  };
}
