import { useCallback, useLayoutEffect, useRef, useState } from "react";
import { cut } from "../../../../shared/read.ts";
import { WordButton } from "../../kit/Button.tsx";
import { useSize } from "../../kit/size.ts";
import { useSettled } from "../settled.ts";
import { noteUnread } from "../unread.ts";
import styles from "./Exact.module.css";
import { gapsCounted } from "./gaps.ts";

/** So many characters are drawn while it is folded, and at a time: a page would stand still over millions. */
const drawn = { folded: 5000, atOnce: 200_000 };

/** To the letter what a card would allow. While it is long it is folded, and says so. */
export function Exact({ card, text }: { card: string; text: string }) {
  const box = useRef<HTMLPreElement>(null);
  const [unfolded, setUnfolded] = useState(0);
  const open = unfolded > 0;
  const [more, setMore] = useState(0);
  const size = useSize(box);
  /** Where it stood when it was unfolded. */
  const stood = useRef(Number.NEGATIVE_INFINITY);
  const unfold = useCallback(() => {
    stood.current = box.current!.getBoundingClientRect().top;
    setUnfolded((before) => (before < text.length ? before + drawn.atOnce : before));
  }, [text]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: as it grows, a list that follows its end leads past it
  useLayoutEffect(() => {
    const { top } = box.current!.getBoundingClientRect();
    if (top < stood.current - 40) box.current!.scrollIntoView({ block: "start", behavior: "instant" });
    stood.current = Number.NEGATIVE_INFINITY;
  }, [size]);
  const part = cut(text, unfolded || drawn.folded);
  const left = text.length - part.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another width breaks the lines elsewhere
  useLayoutEffect(() => {
    const { scrollHeight, clientHeight } = box.current!;
    const line = Number.parseFloat(getComputedStyle(box.current!).lineHeight);
    const lines = Math.ceil((scrollHeight - clientHeight - 1) / line);
    setMore(open ? 0 : Math.ceil((lines * text.length) / part.length));
  }, [size, text, open]);
  const settled = useSettled(unfolded);
  const read = more === 0 && left === 0 && (!open || settled);
  useLayoutEffect(() => (read ? undefined : noteUnread(card, unfold)), [read, card, unfold]);
  return (
    <div className={styles.exact} data-more={more > 0 || undefined}>
      <pre ref={box} data-open={open || undefined}>
        {gapsCounted(part).map((part, index) =>
          typeof part === "string" ? part : <i key={index}>{`（空 ${part.empty} 行）\n`}</i>,
        )}
      </pre>
      {(more > 0 || (open && left > 0)) && (
        <WordButton aria-expanded={false} onClick={unfold}>
          还有 {more > 0 ? `${more} 行` : `${left} 个字`}
        </WordButton>
      )}
    </div>
  );
}
