import { useState } from "react";
import type { ChatLine } from "../../../src/renderer/app/model/lines.ts";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { composing } from "../../../src/renderer/ui/kit/keyboard.ts";
import styles from "./Chat.module.css";
import { findIn } from "./rows.ts";

export interface FindProps {
  lines: readonly ChatLine[];
  /** Shows the line that was found. */
  onHit(line?: string): void;
  onClose(): void;
}

/** Looks for words in the chat, the newest first. */
export function Find({ lines, onHit, onClose }: FindProps) {
  const [query, setQuery] = useState("");
  const [hits, setHits] = useState<readonly string[]>([]);
  const [at, setAt] = useState(0);
  const show = (found: readonly string[], place: number) => {
    setHits(found);
    setAt(place);
    onHit(found[place]);
  };
  const step = (by: number) => hits.length > 0 && show(hits, (at + by + hits.length) % hits.length);
  const count = hits.length > 0 ? `${at + 1}/${hits.length}` : query.trim() ? "没有" : "";
  return (
    <search className={styles.find}>
      <Field
        autoFocus
        placeholder="在聊天中查找"
        aria-label="在聊天中查找"
        value={query}
        onChange={({ target }) => {
          const found = findIn(lines, target.value);
          setQuery(target.value);
          show(found, Math.max(0, found.length - 1));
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
