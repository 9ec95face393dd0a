import { useEffect, useRef, useState } from "react";
import type { MemoryItem } from "../../../shared/methods/bots.ts";
import { IconButton, WordButton } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import styles from "./Panel.module.css";

/** No Bot can be given back what it has forgotten: so long the person may still think better of it. */
const undoMs = 6000;

interface MemoryRowProps {
  item: MemoryItem;
  /** Ends when it is forgotten, or has failed. */
  onForget(): Promise<void>;
}

export function MemoryRow({ item, onForget }: MemoryRowProps) {
  const member = useMember();
  const [gone, setGone] = useState<"soon" | "now">();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const stop = () => {
    clearTimeout(timer.current);
    timer.current = undefined;
  };
  const finish = () => {
    stop();
    setGone("now");
    void onForget().then(() => setGone(undefined));
  };
  const leave = useRef(() => {});
  leave.current = () => {
    if (timer.current !== undefined) finish();
  };
  // Whoever goes on has not thought better of it.
  useEffect(() => {
    const end = () => leave.current();
    addEventListener("pagehide", end);
    return () => {
      removeEventListener("pagehide", end);
      end();
    };
  }, []);

  const reference = item.kind === "reference";
  if (gone)
    return (
      <div className={styles.row} role="status">
        <span className={styles.words}>
          <span>{reference ? "删掉了这份参考资料" : "忘掉了这条"}</span>
        </span>
        {gone === "soon" && (
          <WordButton
            autoFocus
            onClick={() => {
              stop();
              setGone(undefined);
            }}
          >
            撤销
          </WordButton>
        )}
      </div>
    );
  const below =
    item.kind === "shared"
      ? "所有 Bot 都知道"
      : reference && [item.about, item.saved].filter(Boolean).join(" · ");
  return (
    <div className={styles.row}>
      <span className={styles.words}>
        <span className={styles.whole}>{item.text}</span>
        {below && <span>{below}</span>}
      </span>
      {!member && (
        <IconButton
          className={styles.shy}
          name="close"
          size={24}
          iconSize={13}
          aria-description={reference ? undefined : item.text}
          label={reference ? `删掉参考资料 ${item.text}` : "忘掉这条"}
          hint={reference ? "删掉这份参考资料" : "忘掉这条"}
          onClick={() => {
            setGone("soon");
            timer.current = setTimeout(finish, undoMs);
          }}
        />
      )}
    </div>
  );
}
