import { useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { ChatLine } from "../../app/model/lines.ts";
import { IconButton } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { composing } from "../kit/keyboard.ts";
import styles from "./FindBar.module.css";
import { matchesIn, rangesOf } from "./matches.ts";

interface FindBarProps {
  /** Another one each time that somebody asks for it. */
  asked: object;
  label: string;
  lines: readonly ChatLine[];
  hidden?: readonly string[];
  /** Older lines are not loaded yet. */
  more: boolean;
  /** Brings a line into view, and answers its element; `part` tells what of it is to be seen. */
  onShow(line: string, part: (line: HTMLElement) => Range | undefined): HTMLElement | undefined;
  onClose(): void;
}

/** Looks for words among the loaded lines; the newest match comes first. Found lines are `marked` in Marked.module.css. */
export function FindBar({ asked, label, lines, hidden, more, onShow, onClose }: FindBarProps) {
  const [text, setText] = useState("");
  /** Without what an input method has not settled yet. */
  const [settled, settle] = useState("");
  const [hit, setHit] = useState(Number.MAX_SAFE_INTEGER);
  // The letters come first, then what they find.
  const words = useDeferredValue(settled);
  const matches = useMemo(() => matchesIn(lines, hidden, words), [lines, hidden, words]);
  const count = matches.length;
  const at = Math.min(hit, count - 1);
  const match = matches[at];
  const go = (by: number) => count > 0 && setHit((at + by + count) % count);
  const find = (text: string) => {
    settle(text);
    setHit(Number.MAX_SAFE_INTEGER);
  };
  const show = useRef(onShow);
  show.current = onShow;
  const field = useRef<HTMLInputElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever asks again looks for something else
  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, [asked]);

  useEffect(() => {
    if (match === undefined) return;
    let line: HTMLElement | undefined;
    let left = false;
    // What is far away can't be drawn within an effect.
    queueMicrotask(() => {
      if (left) return;
      let ranges: Range[] = [];
      const part = (line: HTMLElement) => {
        ranges = rangesOf(line, words);
        return ranges[0];
      };
      line = show.current(match, part);
      line?.setAttribute("data-match", "");
      CSS.highlights.set("found", new Highlight(...ranges));
    });
    return () => {
      left = true;
      line?.removeAttribute("data-match");
      CSS.highlights.delete("found");
    };
  }, [match, words]);

  return (
    <search className={styles.bar}>
      <Icon name="search" size={14} />
      <input
        ref={field}
        placeholder={label}
        aria-label={label}
        autoComplete="off"
        spellCheck={false}
        value={text}
        onChange={({ target, nativeEvent }) => {
          setText(target.value);
          if (!(nativeEvent as InputEvent).isComposing) find(target.value);
        }}
        onCompositionEnd={({ currentTarget }) => find(currentTarget.value)}
        onKeyDown={(event) => {
          if (composing(event)) return;
          if (event.key === "Escape") onClose();
          else if (event.key === "Enter") go(event.shiftKey ? 1 : -1);
          else return;
          event.preventDefault();
        }}
      />
      <span className={styles.count} role="status">
        {words.trim() !== "" && (count > 0 ? `${at + 1}/${count}` : more ? "这一段里没有" : "没有")}
      </span>
      <span className={styles.up}>
        <IconButton name="down" label="上一个" disabled={count < 2} onClick={() => go(-1)} />
      </span>
      <IconButton name="down" label="下一个" disabled={count < 2} onClick={() => go(1)} />
      <IconButton name="close" label="关闭查找" onClick={onClose} />
    </search>
  );
}
