import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { useStore } from "../../../app/store/store.ts";
import { IconButton } from "../../kit/Button.tsx";
import { Icon } from "../../kit/Icon.tsx";
import { composing } from "../../kit/keyboard.ts";
import { useView } from "../view.ts";
import styles from "./FindBar.module.css";
import { matchesIn, rangesOf } from "./matches.ts";

/** Looks for words in the loaded part of the chat; the newest match comes first. */
export function FindBar() {
  const view = useView();
  const { chat } = view;
  const [{ lines = [], hidden }] = useStore(({ lines, hiddenLines }) => ({
    lines: lines[chat],
    hidden: hiddenLines[chat],
  }));
  const [text, setText] = useState("");
  const [hit, setHit] = useState(Number.MAX_SAFE_INTEGER);
  // The letters come first, then what they find.
  const words = useDeferredValue(text);
  const matches = useMemo(() => matchesIn(lines, hidden, words), [lines, hidden, words]);
  const count = matches.length;
  const at = Math.min(hit, count - 1);
  const match = matches[at];
  const go = (by: number) => count > 0 && setHit((at + by + count) % count);
  const close = () => view.set({ finding: undefined });

  useEffect(() => {
    const line = match === undefined ? undefined : view.list?.show(match, { smooth: true, quiet: true });
    if (!line) return;
    line.setAttribute("data-match", "");
    CSS.highlights.set("found", new Highlight(...rangesOf(line, words)));
    return () => {
      line.removeAttribute("data-match");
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
        onChange={(event) => {
          setText(event.target.value);
          setHit(Number.MAX_SAFE_INTEGER);
        }}
        onKeyDown={(event) => {
          if (composing(event)) return;
          if (event.key === "Escape") close();
          else if (event.key === "Enter") go(event.shiftKey ? 1 : -1);
          else return;
          event.preventDefault();
        }}
      />
      <span className={styles.count} role="status">
        {words.trim() !== "" && (count > 0 ? `${at + 1}/${count}` : "没有")}
      </span>
      <span className={styles.up}>
        <IconButton name="down" label="上一个" disabled={count < 2} onClick={() => go(-1)} />
      </span>
      <IconButton name="down" label="下一个" disabled={count < 2} onClick={() => go(1)} />
      <IconButton name="close" label="关闭查找" onClick={close} />
    </search>
  );
}
