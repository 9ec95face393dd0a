import { useId, useState } from "react";
import { useStore } from "../../../app/store/store.ts";
import { IconButton } from "../../kit/Button.tsx";
import { Icon } from "../../kit/Icon.tsx";
import { jumpToPin } from "../jumps.ts";
import { useView, useViewState } from "../view.ts";
import styles from "./PinBar.module.css";

/** The messages that the person pinned, the newest first; each press leads to one and shows the next. */
export function PinBar() {
  const view = useView();
  const { chat, store } = view;
  const finding = useViewState("finding");
  const [pins] = useStore(({ pinned, hiddenLines }) =>
    pinned[chat]?.filter(({ id }) => !hiddenLines[chat]?.includes(id)),
  );
  const about = useId();
  const [turns, setTurns] = useState(0);
  const count = pins?.length ?? 0;
  if (finding || !pins || count === 0) return null;
  const place = count - (turns % count);
  const pin = pins[place - 1]!;
  return (
    <div className={styles.bar}>
      <button
        type="button"
        className={styles.pin}
        // Each of several quick presses is meant: the button stays the same one for them.
        aria-label="置顶消息"
        aria-describedby={about}
        onClick={() => {
          setTurns(turns + 1);
          jumpToPin(view, pin);
        }}
      >
        <Icon name="pin" size={15} />
        <span className={styles.label}>{count > 1 ? `置顶消息 ${place}/${count}` : "置顶消息"}</span>
        <span className={styles.text} id={about}>
          {pin.text || "（没有文字）"}
        </span>
      </button>
      <IconButton
        name="close"
        label="取消置顶"
        value={pin.id}
        iconSize={13}
        onClick={() => store.pinLine(chat, pin, "", false)}
      />
    </div>
  );
}
