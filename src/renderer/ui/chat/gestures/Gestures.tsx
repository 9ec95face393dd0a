/*
 * Joins two listeners on one list to the view and the store: a press sets what lies over the chat,
 * and a sideways pull starts a reply. Both report only an id, which is looked up in the view at
 * that moment. The layer rendered here holds the times and the reply sign, which `hearSideways`
 * fills and moves directly through refs, outside React's rendering.
 */
import { type RefObject, useEffect, useRef } from "react";
import { writtenIn } from "../../../app/model/written.ts";
import { Icon } from "../../kit/Icon.tsx";
import { hearPresses } from "../../message/press.ts";
import { messagesIn } from "../message-text.ts";
import { useView } from "../view.ts";
import styles from "./Gestures.module.css";
import { hearSideways } from "./sideways.ts";

/** What fingers and right clicks do to the messages of a list, with what shows over it meanwhile. */
export function Gestures({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const view = useView();
  const times = useRef<HTMLDivElement>(null);
  const sign = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const { chat, store } = view;
    const list = scroller.current!;
    const find = (id: string) => messagesIn(view, [id])[0];
    const ends = [
      hearPresses(list, (at, id, picture) => {
        // While there is a selection, a press opens nothing; nor does one whose id leads to no
        // message.
        const line = view.get().selection ? undefined : find(id);
        if (line) view.set({ over: { kind: "message", at, line, picture } });
      }),
      hearSideways({
        scroller: list,
        times: times.current!,
        sign: sign.current!,
        onReply(id) {
          const line = find(id);
          if (line) store.reply(chat, { id, text: writtenIn(line) });
        },
      }),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [view, scroller]);
  return (
    <div className={styles.over} aria-hidden="true">
      <div ref={times} className={styles.times} />
      <span ref={sign} className={styles.sign}>
        <Icon name="reply" size={14} />
      </span>
    </div>
  );
}
