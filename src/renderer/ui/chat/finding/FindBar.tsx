import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { useStore } from "../../../app/store/store.ts";
import { IconButton } from "../../kit/Button.tsx";
import { Icon } from "../../kit/Icon.tsx";
import { composing } from "../../kit/keyboard.ts";
import { bringWords } from "../jumps.ts";
import { useView, useViewState } from "../view.ts";
import styles from "./FindBar.module.css";
import { matchesIn, rangesOf } from "./matches.ts";

/** Whoever goes on typing needs no earlier pages yet. */
const pauseMs = 400;

/** Looks for words in the chat, from its loaded part on; the newest match comes first. */
export function FindBar() {
  const view = useView();
  const { chat } = view;
  const [{ lines = [], hidden }] = useStore(({ lines, hiddenLines }) => ({
    lines: lines[chat],
    hidden: hiddenLines[chat],
  }));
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
  const close = () => view.set({ finding: undefined });
  const journey = useViewState("journey");
  const missing = count === 0 && words.trim() !== "";

  useEffect(() => {
    if (!missing) return;
    const timer = setTimeout(() => bringWords(view, words), pauseMs);
    return () => {
      clearTimeout(timer);
      view.get().journey?.leave();
    };
  }, [missing, words, view]);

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
      line = view.list?.show(match, { smooth: true, quiet: true, part });
      line?.setAttribute("data-match", "");
      CSS.highlights.set("found", new Highlight(...ranges));
    });
    return () => {
      left = true;
      line?.removeAttribute("data-match");
      CSS.highlights.delete("found");
    };
  }, [match, words, view]);

  return (
    <search className={styles.bar}>
      <Icon name="search" size={14} />
      <input
        // biome-ignore lint/a11y/noAutofocus: the person has just asked for the search
        autoFocus
        placeholder="在聊天中查找"
        aria-label="在聊天中查找"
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
          if (event.key === "Escape") close();
          else if (event.key === "Enter" && missing) void bringWords(view, words);
          else if (event.key === "Enter") go(event.shiftKey ? 1 : -1);
          else return;
          event.preventDefault();
        }}
      />
      <span className={styles.count} role="status">
        {count > 0 ? `${at + 1}/${count}` : missing && !journey && "没有"}
      </span>
      <span className={styles.up}>
        <IconButton name="down" label="上一个" disabled={count < 2} onClick={() => go(-1)} />
      </span>
      <IconButton name="down" label="下一个" disabled={count < 2} onClick={() => go(1)} />
      <IconButton name="close" label="关闭查找" onClick={close} />
    </search>
  );
}
