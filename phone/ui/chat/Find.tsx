import { useEffect, useMemo, useRef, useState } from "react";
import type { ChatLine } from "../../../src/renderer/app/model/lines.ts";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { composing } from "../../../src/renderer/ui/kit/keyboard.ts";
import { matchesIn } from "../../../src/renderer/ui/message/matches.ts";
import type { Sought } from "../app/panel.ts";
import styles from "./Chat.module.css";

interface FindProps {
  first: Sought;
  lines: readonly ChatLine[];
  /** Shows the line that was found, where it holds these words. */
  onHit(line?: string, words?: string): void;
  /** Brings older lines; false when there are none. */
  onEarlier(): Promise<boolean>;
  onClose(): void;
}

/** Whoever still types needs no older lines yet. */
const restMs = 400;

/** Looks for words in the chat, the newest first; what is not held yet is read as long as nothing is found. */
export function Find({ first, lines, onHit, onEarlier, onClose }: FindProps) {
  const [query, setQuery] = useState(first.words);
  const [chosen, choose] = useState(first.line);
  /** The words that the whole chat does not hold. */
  const [missing, setMissing] = useState("");
  const hits = useMemo(() => matchesIn(lines, undefined, query), [lines, query]);
  const at = chosen !== undefined && hits.includes(chosen) ? hits.indexOf(chosen) : hits.length - 1;
  const hit = hits[at];
  const nowhere = query.trim() !== "" && hits.length === 0;
  const acts = useRef({ onHit, onEarlier });
  acts.current = { onHit, onEarlier };

  useEffect(() => {
    choose(hit);
    acts.current.onHit(hit, query);
  }, [hit, query]);

  useEffect(() => {
    if (!nowhere) return;
    let left = false;
    const timer = setTimeout(async () => {
      while (!left && (await acts.current.onEarlier()));
      if (!left) setMissing(query);
    }, restMs);
    return () => {
      left = true;
      clearTimeout(timer);
    };
  }, [nowhere, query]);

  const step = (by: number) => hits.length > 0 && choose(hits[(at + by + hits.length) % hits.length]);
  const count = nowhere
    ? missing === query
      ? "没有"
      : "在找…"
    : hits.length > 0 && `${at + 1}/${hits.length}`;
  return (
    <search className={styles.find}>
      <Field
        // Whoever comes to read needs no keyboard.
        autoFocus={!first.words}
        placeholder="在聊天中查找"
        aria-label="在聊天中查找"
        value={query}
        onChange={({ target }) => {
          setQuery(target.value);
          choose(matchesIn(lines, undefined, target.value).at(-1));
        }}
        onKeyDown={(event) => {
          if (composing(event)) return;
          if (event.key === "Escape") onClose();
          if (event.key === "Enter") step(event.shiftKey ? 1 : -1);
        }}
      />
      <span role="status">{count}</span>
      <IconButton
        name="arrowUp"
        label="上一个"
        size={36}
        disabled={hits.length < 2}
        onClick={() => step(-1)}
      />
      <IconButton
        name="arrowDown"
        label="下一个"
        size={36}
        disabled={hits.length < 2}
        onClick={() => step(1)}
      />
      <IconButton name="close" label="关闭查找" size={36} onClick={onClose} />
    </search>
  );
}
