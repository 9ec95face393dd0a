/*
 * Takes what is typed through three states: `text` fills the field at once, `settled` leaves out
 * unfinished input, and `words` follows that with lower priority. The words give the matching ids,
 * `hit` picks one, and an effect shows that message in the view's list and highlights the words
 * there. Enter and the buttons only move `hit` or clear `finding` on the view.
 */
import { useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useStore } from "../../../app/store/store.ts";
import { IconButton } from "../../kit/Button.tsx";
import { Icon } from "../../kit/Icon.tsx";
import { composing } from "../../kit/keyboard.ts";
import { matchesIn, rangesOf } from "../../message/matches.ts";
import { useView } from "../view.ts";
import styles from "./FindBar.module.css";

/** Looks for words in the loaded part of the chat; the newest match comes first. */
export function FindBar({ asked }: { asked: object }) {
  const view = useView();
  const { chat } = view;
  const [{ lines = [], hidden, more }] = useStore(({ lines, hiddenLines }, store) => ({
    lines: lines[chat],
    hidden: hiddenLines[chat],
    more: store.hasEarlier(chat),
  }));
  const [text, setText] = useState("");
  /** Without what an input method has not settled yet. */
  const [settled, settle] = useState("");
  // Larger than any index: the clamp below turns it into the newest match, and stays with the
  // newest as others arrive, until `go` sets a real index.
  const [hit, setHit] = useState(Number.MAX_SAFE_INTEGER);
  // The letters come first, then what they find.
  const words = useDeferredValue(settled);
  const matches = useMemo(() => matchesIn(lines, hidden, words), [lines, hidden, words]);
  const count = matches.length;
  const at = Math.min(hit, count - 1);
  const match = matches[at];
  // Adding `count` keeps the remainder from turning negative: of 5 matches, index 0 goes back to 4
  // % 5 = 4, and index 4 goes on to 10 % 5 = 0.
  const go = (by: number) => count > 0 && setHit((at + by + count) % count);
  const find = (text: string) => {
    settle(text);
    setHit(Number.MAX_SAFE_INTEGER);
  };
  const close = () => view.set({ finding: undefined });
  const field = useRef<HTMLInputElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever asks again looks for something else
  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, [asked]);

  // The match is an id, compared by value: lines that arrive without changing the chosen one don't
  // scroll the list again.
  useEffect(() => {
    if (match === undefined) return;
    let line: HTMLElement | undefined;
    let left = false;
    // What is far away can't be drawn within an effect.
    queueMicrotask(() => {
      // The cleanup may have run before this microtask; a mark set now would stay behind.
      if (left) return;
      let ranges: Range[] = [];
      const part = (line: HTMLElement) => {
        ranges = rangesOf(line, words);
        return ranges[0];
      };
      // The highlight holds only the ranges that `part` has found by the time `show` returns.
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
        ref={field}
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
          // Ids run from oldest to newest, so Enter leads to an older match and Shift+Enter to a
          // newer one.
          if (event.key === "Escape") close();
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
      <IconButton name="close" label="关闭查找" onClick={close} />
    </search>
  );
}
