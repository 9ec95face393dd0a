import { useEffect, useEffectEvent } from "react";
import type { OutboxItem, Store } from "../../app/store/ops.ts";

/** Takes back each message that will not go out: the panel shows no chat in which the person could see it. */
export function useReturned(store: Store, take: (bot: string, message: OutboxItem) => void): void {
  const onReturn = useEffectEvent(take);
  useEffect(
    () =>
      store.subscribe(() => {
        for (let failed = store.failedMessage(); failed; failed = store.failedMessage()) {
          const { chat, message } = failed;
          store.discard(chat, message.nonce);
          onReturn(chat, message);
        }
      }),
    [store],
  );
}
