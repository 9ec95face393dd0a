import { useEffect, useEffectEvent } from "react";
import type { OutboxItem, Store } from "../../app/store/ops.ts";

/** Takes back each message that will not go out: the panel shows no chat in which the person could see it. */
export function useReturned(store: Store, take: (bot: string, message: OutboxItem) => void): void {
  const onReturn = useEffectEvent(take);
  useEffect(() => {
    const { outbox } = store.work;
    return store.subscribe(() => {
      for (const bot of outbox.chats()) {
        const message = outbox.of(bot).find(({ line }) => line.send?.state === "failed");
        if (!message) continue;
        store.discard(bot, message.nonce);
        onReturn(bot, message);
      }
    });
  }, [store]);
}
